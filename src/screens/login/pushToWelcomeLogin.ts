import { navigation } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';

/** Returns the home page, or the sign-in page for a known or an unknown phone number. */
export function homeOrSignInPage() {
  if (userDefault.loginState.value) return '/bottomTabbar';
  return userDefault.userTel.value ? '/welcomeLogin' : '/login';
}

/** Opens the sign-in page after the user was signed out. */
export const pushToWelcomeLogin = () => void navigation.replaceAll(homeOrSignInPage());
