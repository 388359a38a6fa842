import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { deliveryMaterialsApi, uploadReceiptMaterial } from './deliveryMaterials.ts';

const receipt = { attachmentId: '9', storageKey: 'k', sha256: 'A1'.repeat(32), byteSize: 5, mimeType: 'text/plain', scanStatus: 'clean' };

test('each material is offered once, under its first name', async () => {
  serve(() =>
    json({
      code: 0,
      data: {
        personalArtifacts: [
          { type: 'artifact', id: 1, name: '甲' },
          { sourceType: 'artifact', sourceId: 1, name: '乙' },
        ],
        projectAttachments: [{ type: 'share', id: 1 }],
      },
    }),
  );
  expect(await deliveryMaterialsApi.list('501')).toMatchObject([
    { type: 'artifact', id: '1', name: '甲' },
    { type: 'share', id: '1', name: '交付文件' },
  ]);
  serve(() => json({ code: 0, data: { projectAttachments: [{ type: 'link', id: 1 }] } }));
  await expect(deliveryMaterialsApi.list('501')).rejects.toThrow('交付素材编号或类型无效');
});

test.each([
  ['a file that is being scanned', { scanStatus: 'scanning' }, '文件扫描或审核尚未通过'],
  ['a picture under review', { mediaModerationStatus: 'reviewing' }, '文件扫描或审核尚未通过'],
  ['half a checksum', { sha256: 'a'.repeat(63) }, '上传回执不完整，请重新核对'],
  ['an empty file', { byteSize: 0 }, '上传回执不完整，请重新核对'],
])('%s is no material', (_name, fields, text) => {
  expect(uploadReceiptMaterial(receipt)).toMatchObject({ type: 'upload', id: '9', name: '新上传文件' });
  expect(() => uploadReceiptMaterial({ ...receipt, ...fields })).toThrow(text);
});

test.each([0, 20 * 1024 * 1024 + 1])('a file of %i bytes is refused before anything is sent', async (size) => {
  const file = new File([new Uint8Array(size)], 'a.bin');
  await expect(deliveryMaterialsApi.upload(file, new AbortController().signal)).rejects.toThrow('请选择20MB以内的非空文件');
});
