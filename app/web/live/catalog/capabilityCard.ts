/*
 * Turns a market row or a detail answer into the same card. A detail is flattened first, so the
 * rest reads a single record. The unit label is worked out early because the price text and the
 * billing mode are both looked up by it.
 */
import { asRecord, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { mediaItems } from './mediaItems.ts';
import { capabilityPriceUnitLabels } from './priceUnits.ts';
import { labelOf, numberOf, tagNames, textOf } from './reading.ts';

export type CapabilityCatalogCard = Readonly<ReturnType<typeof capabilityCard>>;

export function capabilityCard(answer: unknown) {
  const row = flatRow(recordOrEmpty(answer));
  // The first price that is neither null nor undefined wins, so a market price of 0 is kept.
  const amount = numberOf(row.marketMinPrice ?? row.servicePackageMinPrice ?? row.referencePrice);
  // `||` also passes over an empty unit. The result is a label, not a code: package becomes 包,
  // while an unknown 页 stays as it is.
  const unit = labelOf(capabilityPriceUnitLabels, row.marketPriceUnit || row.priceUnit);
  const delivered = numberOf(row.deliveredCount);
  // Only a real `true` counts; 1 leaves the card unavailable and gives it a notice.
  const available = row.bookable === true;
  const media = mediaItems(row.mediaJson);
  return {
    raw: row,
    key: textOf(row.id || row.capabilityId),
    title: textOf(row.capabilityName, '能力服务'),
    description: textOf(row.capabilityDesc),
    owner: textOf(row.publisherName, '用户'),
    publisherUserId: textOf(row.publisherUserId || row.userId),
    avatar: textOf(row.publisherAvatar),
    nature: natures.get(textOf(row.natureType)) ?? '—',
    certification: textOf(row.certificationLevelName, '基础'),
    amount,
    unit,
    priceText: priceOf(amount, unit),
    billingMode: billingModes.get(unit) ?? '按次',
    charge: '',
    deliveries: delivered === null ? '—' : `${delivered} 次`,
    delivered,
    rating: (numberOf(row.ratingCount) ?? 0) > 0 ? numberOf(row.ratingAvg) : null,
    available,
    notice: available ? '' : textOf(row.bookableReason, '服务方案完善后可预约'),
    tags: tagNames(row.tagsJson),
    media,
    previewMedia: media.slice(0, 9),
    mediaCount: media.length,
  };
}

/** The detail answer spreads over several records what a market row holds in one. */
function flatRow(answer: Row): Row {
  // A market row has no `capability` record and passes unchanged. In a detail the later spreads
  // win: with deliveredCount 1 in the capability and 12 in the stats, the card shows 12 次.
  const capability = asRecord(answer.capability);
  if (!capability) return answer;
  return {
    ...capability,
    ...recordOrEmpty(answer.publisher),
    ...recordOrEmpty(answer.stats),
    servicePackages: answer.servicePackages,
  };
}

function priceOf(amount: number | null, unit: string): string {
  if (amount === null) return '价格待定';
  // 200 with 包 gives ¥200一包, 80 with 页 gives ¥80/页, and 80 with an empty unit gives just ¥80.
  return `${moneyText(amount)}${unitPrices.get(unit) ?? (unit && `/${unit}`)}`;
}

const natures = new Map([
  ['0', '人工'],
  ['1', 'AI'],
  ['2', '人机结合'],
]);

/**
 * Keyed by the label from `capabilityPriceUnitLabels`, as is `billingModes`; a changed label there
 * has to be changed in both maps.
 */
const unitPrices = new Map([
  ['包', '一包'],
  ['次', '一次'],
]);

const billingModes = new Map([
  ['包', '按服务包'],
  ['小时', '按小时'],
]);
