import { navigation } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';

/** The first sign-in page. It depends on whether this device knows the user's phone number. */
export const welcome = () => (userDefault.userTel.value ? '/welcomeLogin' : '/login');

export const pushToWelcomeLogin = () => void navigation.replaceAll(welcome());
