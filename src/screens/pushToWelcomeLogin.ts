import { navigation } from '../core/navigation';
import { userDefault } from '../core/UserDefault';

/** Goes to the sign-in pages: to the welcome of a known phone number, else to the first one. */
export function pushToWelcomeLogin() {
  const userTel = userDefault.userTel.value;
  if (userTel) navigation.replaceAll('/welcomeLogin', { userTel });
  else navigation.replaceAll('/login');
}
