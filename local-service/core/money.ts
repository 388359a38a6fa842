/** Money is counted in cents. On the wire it is yuan. */
export const yuanText = (cents: bigint) => `${cents / 100n}.${String(cents % 100n).padStart(2, '0')}`;

/** An amount as people read it: cents only where there are any. */
export const priceText = (cents: bigint) => `¥${(cents / 100n).toLocaleString('zh-CN')}${cents % 100n ? yuanText(cents).slice(-3) : ''}`;

export const centsOf = (yuan: number) => BigInt(Math.round(yuan * 100));

export const smaller = (one: bigint, other: bigint) => (one < other ? one : other);
