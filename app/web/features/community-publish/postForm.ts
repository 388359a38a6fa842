import { pickText, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, idCheck } from '#web/shared/api/businessId.ts';
import { isEqual } from '#web/shared/commands/mergeEdits.ts';

/** A post as its author writes it, and as the service keeps it. */
export type CommunityPostForm = Readonly<ReturnType<typeof communityFormOf>>;

/** The post on the screen, which also says what its links are called. */
export interface EditedPost extends CommunityPostForm {
  readonly refTitles: Readonly<Record<'task' | 'capability', string>>;
}

export const postTypeLabels = new Map([
  ['text', '文字'],
  ['photo', '图片'],
  ['video', '视频'],
  ['project', '任务'],
  ['capability', '能力'],
  ['mixed', '混合内容'],
]);

export const visibilities = [
  { value: 'public', label: '公开', hint: '所有人可见' },
  { value: 'friends', label: '好友可见', hint: '仅好友可见' },
  { value: 'collaborators', label: '协作者可见', hint: '仅相关协作者可见' },
] as const;

export const communityPostLimits = { content: 20_000, prompt: 4000, attachments: 9, attachmentBytes: 50 * 1024 * 1024, fileName: 100 };

export const emptyCommunityPostForm: EditedPost = { ...communityFormOf({}), refTitles: { task: '', capability: '' } };

export const requireBusinessId = idCheck({
  inexact: '业务编号精度丢失，请重新读取',
  malformed: '业务编号无效',
  range: '业务编号无效',
});

/** A web address, or a path of the service's own. */
export function requireAttachmentUrl(value: unknown): string {
  const url = typeof value === 'string' ? value.trim() : '';
  if (!/^(https?:\/\/|\/(?!\/))/i.test(url) || /[\r\n\0]/.test(url)) throw new Error('附件地址无效');
  return url;
}

/** Reads a post from the service or from this computer. */
export function communityFormOf(value: unknown) {
  const row = recordOrEmpty(value);
  return {
    postType: pickText(row, 'postType') || 'text',
    content: typeof row.content === 'string' ? row.content : '',
    mediaUrls: readList(row.mediaUrls).map((entry) => requireAttachmentUrl(addressIn(entry))),
    /** A task and a capability card that it is about. */
    refProjectId: linkedId(row.refProjectId),
    refCapabilityId: linkedId(row.refCapabilityId),
    visibility: pickText(row, 'visibility') || 'public',
  };
}

/** Posts name their files by address, or by records that hold one. */
export const addressIn = (entry: unknown): unknown =>
  typeof entry === 'string' ? entry : pickText(recordOrEmpty(entry), 'url', 'mediaUrl', 'src');

export function linkedId(value: unknown): BusinessId | '' {
  return (value ?? '') === '' ? '' : requireBusinessId(value);
}

/** The post as it is sent. */
export const toSnapshot = ({ refTitles: _, ...form }: CommunityPostForm & Partial<EditedPost>): CommunityPostForm => ({
  ...form,
  content: form.content.trim(),
});

export const sameCommunityForm = (one: CommunityPostForm, other: CommunityPostForm): boolean => isEqual(toSnapshot(one), toSnapshot(other));

const checks: readonly (readonly [fails: (form: CommunityPostForm) => boolean, text: string])[] = [
  [({ postType }) => !postTypeLabels.has(postType), '请选择帖子类型'],
  [({ visibility }) => !visibilities.some(({ value }) => value === visibility), '请选择可见范围'],
  [({ content }) => content.length > communityPostLimits.content, '正文最多 20000 字'],
  [({ mediaUrls }) => mediaUrls.length > communityPostLimits.attachments, '最多添加 9 个附件'],
];

/** Fails with what is wrong. A post that is still being written may be empty. */
export function validateCommunityPostForm(form: CommunityPostForm, requireContent = true): CommunityPostForm {
  const snapshot = toSnapshot(form);
  const { content, mediaUrls, refProjectId, refCapabilityId } = snapshot;
  const fault = checks.find(([fails]) => fails(snapshot))?.[1];
  if (fault) throw new Error(fault);
  const isEmpty = !content && mediaUrls.length === 0 && !refProjectId && !refCapabilityId;
  if (requireContent && isEmpty) throw new Error('请填写正文、添加附件或关联内容');
  return snapshot;
}

const mediaExtensions = 'bmp gif jpg jpeg png webp heic heif mp4 avi rmvb mov m4v webm'.split(' ');

type PickedFile = Pick<File, 'name' | 'size' | 'type'>;

const fileChecks: readonly (readonly [fails: (file: PickedFile) => boolean, text: string])[] = [
  [({ size }) => !(size > 0), '文件为空，请重新选择'],
  [({ size }) => size > communityPostLimits.attachmentBytes, '单个附件不能超过 50 MB'],
  [({ name }) => name.length > communityPostLimits.fileName, '文件名不能超过 100 个字符'],
  [({ name }) => !mediaExtensions.includes(name.split('.').at(-1)?.toLowerCase() ?? ''), '当前不支持该附件格式，请选择图片或视频'],
  [({ type }) => type !== '' && !/^(image\/|video\/|application\/octet-stream)/i.test(type), '附件类型与图片或视频格式不符'],
];

/** Why the file cannot stand in a post; empty when it can. */
export const attachmentFault = (file: PickedFile): string => fileChecks.find(([fails]) => fails(file))?.[1] ?? '';

export function checkCommunityAttachment(file: PickedFile): void {
  const fault = attachmentFault(file);
  if (fault) throw new Error(fault);
}
