import type { Openings } from '../../../tests/support/openings';

export default { '/SelectSurveyType': {}, '/SurveyList': {} } satisfies Openings;
