import type { PostForm } from './records.ts';

const outlines: readonly (readonly [about: RegExp, outline: string])[] = [
  [/复盘/, '项目做完了，记下四件事。\n\n想解决的问题：\n关键的一步：\n交付了什么：\n下次会改的一点：'],
  [/能力|案例/, '最近把一件事做熟了，也许你用得上。\n\n适合谁：\n做过的一个例子：\n你会收到：\n怎样开始：'],
  [/经验|工作流/, '一个让我省下时间的做法。\n\n以前卡在哪里：\n现在怎么做：\n实际效果：'],
  [/协作|讨论/, '有一件事想听听大家的意见。\n\n进展到哪里：\n卡在哪一步：\n想请教的问题：'],
];

/** For whoever asks for a post and has not written one: what to tell, in its order. The facts are theirs. */
export function outlineFor(request: string): string | undefined {
  return /^想/.test(request) ? outlines.find(([about]) => about.test(request))?.[1] : undefined;
}

/** The assistant in small: it orders what somebody has written, and never puts its own words in their place. */
export function polished({ content }: PostForm): string {
  const lines = content
    .split(/\n+/)
    .map((line) => line.trim().replace(/([。！？])\1+/g, '$1'))
    .filter(Boolean);
  const [first = '', ...rest] = lines;
  const opening = /[。！？…]$/.test(first) ? first : `${first}。`;
  return [opening, ...rest].join('\n\n');
}

export const titleFor = ({ content }: PostForm): string => `【${(/^[^，。！？\n]{2,18}/.exec(content.trim())?.[0] ?? '分享').trim()}】`;

const words: readonly (readonly [
  begin: string,
  field: 'postType' | 'visibility' | 'content',
  values?: Readonly<Record<string, string>>,
])[] = [
  ['帖子类型改为：', 'postType', { 文字: 'text', 图片: 'photo', 视频: 'video', 任务: 'project', 能力: 'capability', 混合内容: 'mixed' }],
  ['可见范围改为：', 'visibility', { 公开: 'public', 好友可见: 'friends', 协作者可见: 'collaborators' }],
  ['正文改为：', 'content'],
];

/** The post after a change that its author has asked for in so many words. */
export function changedAsTold(form: PostForm, text: string): PostForm | undefined {
  const [begin = '', field, values] = words.find(([start]) => text.startsWith(start)) ?? [];
  const told = text.slice(begin.length).trim();
  const value = values ? values[told] : told;
  return field && value ? { ...form, [field]: value } : undefined;
}

const outsideContact = /微信号|加微信|vx|QQ|1\d{10}/i;

export function readinessOf({ content, mediaUrls }: PostForm) {
  const isEmpty = !content.trim() && mediaUrls.length === 0;
  const blockers = outsideContact.test(content) ? ['正文里有站外联系方式，请改为在平台内沟通。'] : [];
  const isShort = !isEmpty && content.trim().length < 20;
  return {
    riskLevel: blockers.length > 0 ? 'red' : isEmpty || isShort ? 'yellow' : 'green',
    readinessScore: blockers.length > 0 ? 40 : isEmpty ? 50 : isShort ? 75 : 95,
    checklist: [
      { key: 'content', label: '正文', passed: !isEmpty, detail: isEmpty ? '写下想分享的内容，或添加图片与视频。' : '' },
      { key: 'contact', label: '没有站外联系方式', passed: blockers.length === 0, detail: blockers[0] ?? '' },
    ],
    blockers,
    warnings: isShort ? ['再多写一两句，读的人更容易接上话。'] : [],
    rewriteSuggestions: [],
  };
}

/** What can be asked for next with one press. */
export const chipsFor = ({ content, mediaUrls, refProjectId, refCapabilityId }: PostForm) =>
  [
    content.trim() && { id: 'polish', label: '整理正文', value: '请把正文整理得更好读', kind: 'polish', immediate: true },
    content.trim() && { id: 'title', label: '起个标题', value: '请给正文起一个标题', kind: 'title', immediate: true },
    mediaUrls.length === 0 && { id: 'media', label: '添加图片或视频', value: '__action:addAttachment', kind: 'slot' },
    !refProjectId && { id: 'task', label: '关联任务', value: '__action:pickTask', kind: 'slot' },
    !refCapabilityId && { id: 'card', label: '关联能力卡', value: '__action:pickCapability', kind: 'slot' },
  ].filter(Boolean);
