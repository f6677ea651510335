import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    '/init': object;
    '/firstPreview': object;
  }
}

export default [
  route('/init', () => import('./StartPage'), { transition: 'none', overlay: true }),
  route('/firstPreview', () => import('./PreviewPage'), { transition: 'none' }),
];
