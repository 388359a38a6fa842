import { userApi } from '#web/shared/account/userApi.ts';
import { pickText, readReceipt, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { copyText } from '#web/shared/ui/copyText.ts';
import { type PracticeRecord, toPracticePage } from './practiceRecords.ts';

export const pageSize = 5;

/** The command that makes or copies the certificate of this record, as `busy` names it. */
export const certifying = ({ id }: PracticeRecord) => `certificate-${id}`;

/** The user's accepted work, a page at a time, with a certificate for each piece that wants one. */
export function createPracticeController() {
  let wantedPage = 1;
  const controller = createRecordController({
    async read() {
      const pageNo = wantedPage;
      return { pageNo, ...toPracticePage(await userApi.getPracticeRecords(pageNo, pageSize)) };
    },
    fallback: '实践履历读取失败',
  });
  return {
    ...controller,
    openPage(pageNo: number): Promise<unknown> {
      wantedPage = pageNo;
      return controller.refresh();
    },
    async certify(record: PracticeRecord): Promise<void> {
      const { id, verifyUrl } = record;
      if (!id && !verifyUrl) return;
      // A page that could not be opened is not the one to read again.
      wantedPage = controller.getState().data?.pageNo ?? 1;
      await controller.perform({
        name: certifying(record),
        content: id,
        send: async () =>
          copied(verifyUrl || pickText(toCertificate(await userApi.applyPracticeCertificate(id)), 'verifyUrl', 'exportFileUrl')),
        async find() {
          const made = (await controller.refresh())?.list.find((seen) => seen.id === id)?.verifyUrl;
          return made ? copied(made) : undefined;
        },
        done: verifyUrl ? copiedText : certifiedText,
        refused: '生成实践证明失败',
        rereads: verifyUrl ? [] : ['done'],
      });
    },
  };
}

/** It may be there without a link. */
const toCertificate = readReceipt(recordOrEmpty, (row) => Object.keys(row).length);

interface CopiedLink {
  readonly link: string;
  readonly isCopied: boolean;
}

const copied = async (link: string): Promise<CopiedLink> => ({ link, isCopied: await copyText(link) });

const copiedText = ({ link, isCopied }: CopiedLink) => (isCopied ? '证明核验链接已复制' : `复制失败，请手动复制：${link}`);

function certifiedText({ link, isCopied }: CopiedLink): string {
  if (!link) return '实践证明已生成';
  return isCopied ? '实践证明已生成，核验链接已复制' : `实践证明已生成，核验链接：${link}`;
}
