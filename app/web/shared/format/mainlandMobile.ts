/** The number in a copied text. Telephones give "+86 138-0013-8004", with marks around it that nobody sees. */
export function toMainlandMobile(text: string): string {
  const digits = text.normalize('NFKC').replace(/\D/g, '');
  return digits.replace(/^86(?=\d{11}$)/, '').slice(0, 11);
}
