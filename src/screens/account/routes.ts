import type { AccountModel } from '../../api/records/account';
import { route } from '../../core/navigation';
import type { TextFieldProps } from '../../ui/fields/MyTextField';

declare module '../../core/navigation' {
  interface Routes {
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
  route('/goToClient', () => import('./GoToClientPage')),
  route('/SystemSet', () => import('./SystemSetPage')),
  route('/GeneralSet', () => import('./GeneralSetPage')),
  route('/AccountSafety', () => import('./AccountSafetyPage')),
  route('/ChangePhone', () => import('./ChangePhonePage')),
  route('/SetSelfInfo', () => import('./SetSelfUserPage'), { isForm: true }),
  route('/SetOneInfo', () => import('./SetOneInfoPage')),
  route('/AccountDetail', () => import('./AccountDetailPage')),
];
