import { route } from '../../core/navigation';

/** Made for the host application. */
declare module '../../core/navigation' {
  interface Routes {
    /** What kind of survey people want to begin. */
    '/SelectSurveyType': { result: '' | 'exam' };
    /** The place of a survey; "SurveyShowType.inMeeting" over a meeting that the host runs. */
    '/SurveyList': { args: { showType?: string; type?: string } | undefined };
  }
}

export default [
  route('/SelectSurveyType', () => import('./SelectSurveyTypePage'), { transition: 'panel', overlay: true }),
  route('/SurveyList', () => import('./SurveyListPage'), { transition: 'up' }),
];
