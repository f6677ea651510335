import type { Openings } from '../../../tests/support/openings';

export default { '/bottomTabbar': {} } satisfies Openings;
