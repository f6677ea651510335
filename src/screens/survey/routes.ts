import { route } from '../../core/navigation';

/** Only the host app opens these pages. */
declare module '../../core/navigation' {
  interface Routes {
    /** Selects the kind of a new survey. */
    '/SelectSurveyType': { result: '' | 'exam' };
    /** `showType` is "SurveyShowType.inMeeting" over a meeting that the host app runs. */
    '/SurveyList': { args: { showType?: string; type?: string } | undefined };
  }
}

export default [
  route('/SelectSurveyType', () => import('./SelectSurveyTypePage'), { transition: 'panel', overlay: true }),
  route('/SurveyList', () => import('./SurveyListPage'), { transition: 'up' }),
];
