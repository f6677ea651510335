import type { Openings } from '../../../../tests/support/openings';

export default { '/CreateMeeting': {}, '/JoinCustomerServiceMeeting': {} } satisfies Openings;
