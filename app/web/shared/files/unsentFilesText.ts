import { asSentence } from '#web/shared/format/text.ts';
import { translate } from '#web/shared/i18n/displayLanguage.ts';
import { shownFileName } from './attachments.ts';

type Named = Pick<File, 'name'>;

/** Names the file that has failed, and those that wait behind it. */
export function unsentFilesText(reason: string, files: readonly Named[]): string {
  const [failed, ...behind] = files.map(({ name }) => shownFileName(name));
  const text = failed ? `${failed}：${translate(reason)}` : reason;
  return behind.length > 0 ? `${asSentence(text)}排在后面的文件没有上传，请重新选择：${behind.join('、')}` : text;
}

/**
 * Names the first file that does not fit, because several may have been picked together; empty when all of them do. `faultOf`: why a file
 * does not fit, or empty.
 */
export function misfitText<Picked extends Named>(files: readonly Picked[], faultOf: (file: Picked) => string): string {
  const misfit = files.find((file) => faultOf(file) !== '');
  return misfit ? unsentFilesText(faultOf(misfit), [misfit]) : '';
}
