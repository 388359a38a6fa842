import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';
import { compare } from './compare.ts';

/** The bytes of a list page's answer, 1.3 MB. */
function taskRows(firstId: bigint): Uint8Array {
  const rows = Array.from({ length: 1750 }, (_, at) => {
    const task = {
      title: '三十页产品手册译成英文并核对术语',
      summary: '手册共三十页，含规格表与安全说明。请按所附术语表翻译，保留版式，并把有疑问的译法列成清单，由我方工程师确认后定稿。',
      state: 'in_progress',
      mode: 'split',
      visibility: 'market',
      reviewStatus: 'approved',
      paymentStatus: 'escrowed',
      budgetAmount: 1200.5 + at,
      nodeCount: at % 7,
      openNodeCount: at % 3,
      tags: ['翻译', '技术文档', '英文'],
      publisherName: '林沐',
      publisherAvatarUrl: '/media/avatar/10086.png',
      regionCode: '上海市徐汇区',
      remote: true,
      createTime: '2025-11-03 09:12:44',
      deadline: '2025-11-20 18:00:00',
      version: 4,
    };
    const ids = `"taskId":${firstId + BigInt(at)},"publisherId":${firstId + BigInt(at % 90)},"conversationId":${firstId + BigInt(at * 3)}`;
    return `{${ids},${JSON.stringify(task).slice(1)}`;
  });
  return new TextEncoder().encode(`{"code":0,"data":{"list":[${rows.join()}],"total":${rows.length}}}`);
}

for (const { name, limit, answer } of [
  { name: 'Reading rows with 19-digit ids, against plain JSON', limit: 2, answer: taskRows(1_957_342_881_540_210_689n) },
  { name: 'Reading rows with short ids, against plain JSON', limit: 1.2, answer: taskRows(10_086n) },
]) {
  const readText = () => new TextDecoder().decode(answer);
  await compare(name, { limit, measured: () => parseJsonKeepingLongIds(readText()), reference: () => JSON.parse(readText()) });
}
