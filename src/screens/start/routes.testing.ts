import type { Openings } from '../../../tests/support/openings';

export default { '/init': 'goes on by itself', '/firstPreview': {} } satisfies Openings;
