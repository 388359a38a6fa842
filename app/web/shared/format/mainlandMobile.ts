/** The mobile number in a pasted text. Phones copy it as "+86 138-0013-8004", with invisible characters around it. */
export function toMainlandMobile(text: string): string {
  const digits = text.normalize('NFKC').replace(/\D/g, '');
  return digits.replace(/^86(?=\d{11}$)/, '').slice(0, 11);
}
