import { navigation } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';

/** The page depends on whether this device knows the user's phone number. */
export const firstSignInPage = () => (userDefault.userTel.value ? '/welcomeLogin' : '/login');

export const pushToWelcomeLogin = () => void navigation.replaceAll(firstSignInPage());
