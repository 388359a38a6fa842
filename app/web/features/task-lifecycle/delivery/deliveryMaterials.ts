import { toId } from '#web/features/task-lifecycle/taskRecords.ts';
import { pickNumber, pickText, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { type BusinessId, idCheck } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { pause } from '#web/shared/async/pause.ts';
import { readScanStatus } from '#web/shared/files/attachmentFetch.ts';
import { isScanPending, shownFileName } from '#web/shared/files/attachments.ts';
import { uploadFile } from '#web/shared/files/attachmentUpload.ts';

/** A file that a delivery can hold: made by an agent, shared in the project, or uploaded for it. */
export interface DeliveryMaterial {
  readonly type: 'artifact' | 'share' | 'upload';
  readonly id: BusinessId;
  readonly name: string;
  readonly byteSize?: number | undefined;
}

export const mostFiles = 20;

export const deliveryMaterialsApi = {
  /** What the owner of a node may deliver without uploading it again. */
  async list(nodeId: BusinessId, signal?: AbortSignal): Promise<readonly DeliveryMaterial[]> {
    const answer = await httpClient.get(`/app-api/vizid/app/node/${pathPart(toNodeId(nodeId))}/delivery-sources`, { signal });
    const { personalArtifacts, projectAttachments } = recordOrEmpty(answer);
    return normaliseMaterials([personalArtifacts, projectAttachments].flatMap((rows) => (Array.isArray(rows) ? rows : [])));
  },
  /** Ends when the file has passed its scan. */
  async upload(file: File, signal: AbortSignal): Promise<DeliveryMaterial> {
    const receipt = await uploadFile(file, { directory: 'im-chat', limits, signal });
    const isScanned = isScanPending(pickText(receipt, 'scanStatus')) && (await passesScan(toId(receipt.attachmentId), signal));
    return { ...uploadReceiptMaterial(isScanned ? { ...receipt, scanStatus: 'clean' } : receipt), name: shownFileName(file.name) };
  },
};

const wrongSize = '请选择20MB以内的非空文件';
const limits = { maxBytes: 20 * 1024 * 1024, tooLarge: wrongSize, empty: wrongSize };
const toNodeId = idCheck({ inexact: '节点编号无效', malformed: '节点编号无效', range: '节点编号无效' });

/** Who a material is: the same file may come from two sources. */
export const materialKey = ({ type, id }: DeliveryMaterial): string => `${type}:${id}`;

/** Each material once, under its first name. Fails when a row is none. */
export function normaliseMaterials(rows: readonly unknown[]): readonly DeliveryMaterial[] {
  const materials = new Map<string, DeliveryMaterial>();
  for (const row of rows) {
    const material = toMaterial(recordOrEmpty(row));
    const key = materialKey(material);
    if (!materials.has(key)) materials.set(key, material);
  }
  return [...materials.values()];
}

function toMaterial(row: Row): DeliveryMaterial {
  const type = materialTypes.get(pickText(row, 'type', 'sourceType'));
  const id = toId(row.id, row.sourceId);
  if (!type || !id) throw new Error('交付素材编号或类型无效');
  return { type, id, name: shownFileName(pickText(row, 'name')) || '交付文件', byteSize: pickNumber(row, 'byteSize') || undefined };
}

const materialTypes = new Map<string, DeliveryMaterial['type']>([
  ['artifact', 'artifact'],
  ['share', 'share'],
  ['upload', 'upload'],
]);

/** Fails unless the file has passed and its receipt says all that the service will ask for. */
export function uploadReceiptMaterial(receipt: Row): DeliveryMaterial {
  const isHeldBack = heldBackStates.has(pickText(receipt, 'mediaModerationStatus').toLowerCase());
  if (pickText(receipt, 'scanStatus') !== 'clean' || isHeldBack) throw new Error('文件扫描或审核尚未通过');

  const id = toId(receipt.attachmentId);
  const byteSize = pickNumber(receipt, 'byteSize') ?? 0;
  const isWhole = /^[\da-f]{64}$/i.test(pickText(receipt, 'sha256')) && pickText(receipt, 'storageKey') && pickText(receipt, 'mimeType');
  if (!id || !isWhole || byteSize <= 0) throw new Error('上传回执不完整，请重新核对');
  return { type: 'upload', id, name: pickText(receipt, 'originalName', 'originalFilename') || '新上传文件', byteSize };
}

const heldBackStates = new Set(['pending', 'processing', 'reviewing', 'rejected', 'blocked', 'quarantined']);

const longestScanMs = 60_000;
const betweenLooksMs = 1_500;

async function passesScan(attachmentId: BusinessId | '', signal: AbortSignal): Promise<boolean> {
  if (!attachmentId) return false;
  for (let waitedMs = 0; waitedMs < longestScanMs && !signal.aborted; waitedMs += betweenLooksMs) {
    await pause(betweenLooksMs, signal);
    if ((await readScanStatus(attachmentId)) === 'clean') return true;
  }
  return false;
}
