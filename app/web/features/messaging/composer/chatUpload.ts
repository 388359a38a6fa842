import { type UploadOptions, uploadAttachment } from '#web/shared/files/attachmentUpload.ts';

export const CHAT_UPLOAD_MAX_BYTES = 50 * 1024 * 1024;

const limits = { maxBytes: CHAT_UPLOAD_MAX_BYTES, tooLarge: '文件超过 50MB 上限', empty: '不能发送空文件' };

export const uploadChatAttachment = (file: File, options: Partial<UploadOptions> = {}) =>
  uploadAttachment(file, { directory: 'im-chat', limits, ...options });
