export const PASSWORD_HINT = '请输入8-16位数的密码,数字、字母、特殊字符三者结合';
export const PASSWORD_RULE = '请输入8-16位的登录密码，数字、字母、特殊字符的结合';

/** 8 to 16 characters with a digit, a letter and another character. */
export const isValidPassword = (text: string) => /^(?=.*\d)(?=.*[a-zA-Z])(?=.*[\W_])[\w\W]{8,16}$/.test(text);

/** The error message for the repeated password. Empty if it is correct, or not typed yet. */
export function confirmInputErrorStr(password: string, confirmation: string): string {
  if (!confirmation) return '';
  if (confirmation !== password) return '请输入相同密码';
  return isValidPassword(confirmation) ? '' : PASSWORD_RULE;
}
