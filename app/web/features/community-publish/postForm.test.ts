import { expect, test } from 'vitest';
import {
  type CommunityPostForm,
  checkCommunityAttachment,
  communityFormOf,
  emptyCommunityPostForm,
  validateCommunityPostForm,
} from './postForm.ts';

const post = (fields: Partial<CommunityPostForm>) => ({ ...emptyCommunityPostForm, ...fields });

test.each([
  ['nothing at all', post({}), '请填写正文、添加附件或关联内容'],
  ['only a capability card', post({ refCapabilityId: '9' }), ''],
  ['20,000 characters between blanks', post({ content: `  ${'字'.repeat(20_000)}  ` }), ''],
  ['one character more', post({ content: '字'.repeat(20_001) }), '正文最多 20000 字'],
  ['ten attachments', post({ mediaUrls: Array(10).fill('/f/1.png') }), '最多添加 9 个附件'],
  ['an unknown type', post({ postType: 'poll', content: '字' }), '请选择帖子类型'],
])('a post with %s', (_name, form, fault) => {
  const check = () => validateCommunityPostForm(form);
  if (fault) expect(check).toThrow(fault);
  else expect(check().content).toBe(form.content.trim());
});

test.each([
  ['https://a.test/1.png', true],
  ['/f/1.png', true],
  ['//a.test/1.png', false],
  ['/f/1\n.png', false],
  ['javascript:alert(1)', false],
])('whether %j may stand in a post: %s', (url, isAllowed) => {
  const read = () => communityFormOf({ mediaUrls: [url] });
  if (isAllowed) expect(read()).toMatchObject({ postType: 'text', visibility: 'public', mediaUrls: [url] });
  else expect(read).toThrow('附件地址无效');
});

test.each([
  [{ name: '图.JPG', size: 1, type: 'image/jpeg' }, ''],
  [{ name: '图.png', size: 1, type: '' }, ''],
  [{ name: '图.png', size: 0, type: '' }, '文件为空，请重新选择'],
  [{ name: '片.mp4', size: 50 * 1024 * 1024 + 1, type: 'video/mp4' }, '单个附件不能超过 50 MB'],
  [{ name: `${'长'.repeat(97)}.png`, size: 1, type: '' }, '文件名不能超过 100 个字符'],
  [{ name: '说明', size: 1, type: '' }, '当前不支持该附件格式，请选择图片或视频'],
  [{ name: '图.png', size: 1, type: 'text/plain' }, '附件类型与图片或视频格式不符'],
])('the file %j: "%s"', (file, fault) => {
  const check = () => checkCommunityAttachment(file);
  if (fault) expect(check).toThrow(fault);
  else expect(check).not.toThrow();
});
