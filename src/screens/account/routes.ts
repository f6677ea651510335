import type { AccountModel } from '../../api/records/account';
import { route } from '../../core/navigation';
import type { TextFieldProps } from '../../ui/fields/MyTextField';
import type { CodeLoginType } from './codeRoads';
import type { SetPasswordType } from './SetPwdViewModel';

declare module '../../core/navigation' {
  interface Routes {
    '/login': object;
    '/welcomeLogin': object;
    '/passwordLogin': { args: { tel: string } };
    '/resgister': object;
    /** Proves a phone number with a code, then goes on by the road that needs it. */
    '/inputCodePage': { args: { telKey: string; typeKey: CodeLoginType } };
    '/setPwd': { args: { code: string; type: SetPasswordType } };
    '/goToClient': object;
    '/SystemSet': object;
    '/GeneralSet': object;
    '/AccountSafety': object;
    '/ChangePhone': object;
    '/SetSelfInfo': object;
    '/SetOneInfo': {
      args: Pick<TextFieldProps, 'hintText' | 'maxL' | 'inputType'> & { title: string; defaultStr: string };
      result: string;
    };
    '/AccountDetail': { args: AccountModel | undefined };
  }
}

export default [
  route('/login', () => import('./LoginPage'), { transition: 'none' }),
  route('/welcomeLogin', () => import('./WelcomeLoginPage'), { transition: 'none' }),
  route('/passwordLogin', () => import('./PwdLoginPage')),
  route('/resgister', () => import('./RegisterPage')),
  route('/inputCodePage', () => import('./InputCodePage')),
  route('/setPwd', () => import('./SetPwdPage')),
  route('/goToClient', () => import('./GoToClientPage')),
  route('/SystemSet', () => import('./SystemSetPage')),
  route('/GeneralSet', () => import('./GeneralSetPage')),
  route('/AccountSafety', () => import('./AccountSafetyPage')),
  route('/ChangePhone', () => import('./ChangePhonePage')),
  route('/SetSelfInfo', () => import('./SetSelfUserPage')),
  route('/SetOneInfo', () => import('./SetOneInfoPage')),
  route('/AccountDetail', () => import('./AccountDetailPage')),
];
