import { navigation } from '../core/navigation';
import { userDefault } from '../core/UserDefault';

/** Goes to the sign-in pages: to the welcome of a known phone number, else to the first one. */
export const pushToWelcomeLogin = () =>
  void navigation.replaceAll(userDefault.userTel.value ? '/welcomeLogin' : '/login');
