import type { Openings } from '../../../tests/support/openings';

export default { '/init': 'closes by itself', '/firstPreview': {} } satisfies Openings;
