import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    '/login': object;
    '/welcomeLogin': { args: { userTel: string } };
  }
}

export default [
  route('/login', () => import('./LoginPage'), { transition: 'none' }),
  route('/welcomeLogin', () => import('./WelcomeLoginPage'), { transition: 'none' }),
];
