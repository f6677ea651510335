import { route } from '../../core/navigation';
import StartPage from './StartPage';

declare module '../../core/navigation' {
  interface Routes {
    '/init': object;
    '/firstPreview': object;
  }
}

export default [
  route('/init', async () => ({ default: StartPage }), { transition: 'none', overlay: true }),
  route('/firstPreview', () => import('./PreviewPage'), { transition: 'none' }),
];
