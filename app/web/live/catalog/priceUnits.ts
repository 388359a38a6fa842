/** What a price is for, by the word of the service: after an amount, and as the way in which it is charged. */
export const priceUnits: ReadonlyMap<string, { readonly unit: string; readonly billing: string }> = new Map([
  ['package', { unit: '包', billing: '按服务包' }],
  ['once', { unit: '次', billing: '按次' }],
  ['hour', { unit: '小时', billing: '按小时' }],
  ['day', { unit: '天', billing: '按天' }],
]);

export const capabilityPriceUnitLabels: ReadonlyMap<string, string> = new Map([...priceUnits].map(([word, { unit }]) => [word, unit]));
