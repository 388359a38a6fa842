import { asSentence } from '#web/shared/format/text.ts';
import { translate } from '#web/shared/i18n/displayLanguage.ts';
import { shownFileName } from './attachments.ts';

/** Names the file that has failed, and those that wait behind it. */
export function unsentFilesText(reason: string, files: readonly Pick<File, 'name'>[]): string {
  const [failed, ...behind] = files.map(({ name }) => shownFileName(name));
  const text = failed ? `${failed}：${translate(reason)}` : reason;
  return behind.length > 0 ? `${asSentence(text)}排在后面的文件没有上传，请重新选择：${behind.join('、')}` : text;
}
