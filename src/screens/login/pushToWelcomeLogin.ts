import { navigation } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';

/** The first of the sign-in pages: a known phone number is welcomed. */
export const welcome = () => (userDefault.userTel.value ? '/welcomeLogin' : '/login');

export const pushToWelcomeLogin = () => void navigation.replaceAll(welcome());
