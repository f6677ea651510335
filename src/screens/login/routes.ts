import { route } from '../../core/navigation';
import type { CodeLoginType } from './codeFlows';
import type { SetPasswordType } from './SetPwdViewModel';

declare module '../../core/navigation' {
  interface Routes {
    /** Takes a phone number that the user has entered before. */
    '/login': { args: { tel: string } | undefined };
    '/welcomeLogin': object;
    '/passwordLogin': { args: { tel: string } };
    /** Misspelt, but a host app may open it. */
    '/resgister': object;
    /** Verifies a phone number with a code, and continues with `codeFlows[typeKey]`. */
    '/inputCodePage': { args: { telKey: string; typeKey: CodeLoginType } };
    '/setPwd': { args: { code: string; type: SetPasswordType } };
  }
}

export default [
  route('/login', () => import('./LoginPage'), { transition: 'none' }),
  route('/welcomeLogin', () => import('./WelcomeLoginPage'), { transition: 'none' }),
  route('/passwordLogin', () => import('./PwdLoginPage')),
  route('/resgister', () => import('./RegisterPage')),
  route('/inputCodePage', () => import('./InputCodePage')),
  route('/setPwd', () => import('./SetPwdPage')),
];
