export const isValidRealName = (name: string): boolean => /^[\u4e00-\u9fa5·]{2,16}$/.test(name.trim());

const weights = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2];
const checkCharacters = '10X98765432';

/** Whether it can be a resident identity number (GB 11643): its form, its check character and the date of birth in it. */
export function idCardValid(number: string, now = new Date()): boolean {
  if (!/^\d{17}[\dXx]$/.test(number)) return false;
  const sum = weights.reduce((total, weight, place) => total + weight * Number(number[place]), 0);
  return checkCharacters[sum % 11] === number.slice(-1).toUpperCase() && isBirthDate(number.slice(6, 14), now);
}

function isBirthDate(digits: string, now: Date): boolean {
  const [year, month, day] = [digits.slice(0, 4), digits.slice(4, 6), digits.slice(6)].map(Number) as [number, number, number];
  // A day that does not exist becomes one of another month.
  const birth = new Date(year, month - 1, day);
  return year >= 1900 && birth.getMonth() === month - 1 && birth.getDate() === day && birth <= now;
}
