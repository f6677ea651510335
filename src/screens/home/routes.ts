import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    '/bottomTabbar': object;
  }
}

export default [route('/bottomTabbar', () => import('./BottomTabbar'), { transition: 'none' })];
