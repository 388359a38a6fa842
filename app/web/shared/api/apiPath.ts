/** One encoded segment of a service path. Refuses what would lead to another path. */
export function pathPart(value: string | number): string {
  const text = String(value);
  if (text === '' || text === '.' || text === '..') throw new Error('请求地址无效');
  return encodeURIComponent(text);
}
