/*
 * Lists accepted work page by page and lets the user make a certificate for a record or copy its
 * link. All changing state lives in the controller from `createPracticeController`; the components
 * only show it and call `refresh`, `openPage` and `certify`. `busy` ties them together: it names
 * the running command, so one row can show that it is at work while the other buttons are held
 * back. `PracticeSummary` and `PracticeRow` get their data from `PracticeRecords` and read nothing
 * themselves.
 */
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useRecordController } from '#web/shared/commands/recordController.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { ButtonOutcome } from '#web/shared/ui/ButtonOutcome.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { StepPager } from '#web/shared/ui/StepPager.tsx';
import { WholeDates } from '#web/shared/ui/WholeDates.tsx';
import { certifying, createPracticeController, pageSize } from './practiceController.ts';
import type { PracticePage, PracticeRecord } from './practiceRecords.ts';

const track = 'pages/MePage';

/** The work that was accepted of the user. */
export function PracticeRecords() {
  const translate = useTranslate();
  const controller = useRecordController(createPracticeController);
  // `busy` is a text, not a flag: empty means idle, and while a certificate is being made it
  // equals `certifying(record)` for that record. `readError` belongs to reading the list,
  // `outcome` to what was done with a record.
  const { data, isReading, readError, busy, outcome } = useController(controller);
  // The predicate is false while any command runs, so an automatic refresh need not replace the
  // list under a certificate that is being made.
  useAutoRefresh(controller.refresh, () => busy === '', toldByNotices);
  // At least 1, so that an empty or unread list does not read as page 1 of 0. Were `pageSize` 10,
  // a total of 21 would give Math.ceil(2.1) = 3 pages.
  const pageCount = Math.max(1, Math.ceil((data?.total ?? 0) / pageSize));
  // The error notice does not depend on `data`, so a page that is still held stays visible beside
  // the error of a later read. Each row gets the shared `outcome` together with its own
  // `certifying` key, which is how the result is matched to the record it belongs to.
  return (
    <div className="tv-panels">
      <Panel
        title="实践履历"
        text="验收通过的节点会自动落成履历，可申请带核验链接的实践证明。"
        aside={
          <Link className="tv-button is-link is-small" to="/tasks" data-track={`${track}.Link`}>
            {translate('去接任务')}
          </Link>
        }
      >
        <Notice tone="error" text={translate(readError)}>
          <RefreshButton isReading={isReading} track={`${track}.load.2`} onPress={controller.refresh} />
        </Notice>
        {!data && isReading && <LoadingSkeleton variant="rows" text="正在读取实践履历" />}
        {data && <PracticeSummary page={data} />}
        {data?.list.length === 0 && (
          <div className="tv-empty">
            <h3>{translate('还没有实践履历')}</h3>
            <p>{translate('完成任务节点并通过验收后，这里会出现可对外核验的履历记录。')}</p>
          </div>
        )}
        {data && data.list.length > 0 && (
          <ul className="tv-rows">
            {data.list.map((record) => (
              <PracticeRow key={record.id} record={record} busy={busy} onCertify={() => controller.certify(record)}>
                <ButtonOutcome outcome={outcome} of={[certifying(record)]} />
              </PracticeRow>
            ))}
          </ul>
        )}
        {data && <ProofDetails items={data.list.map(proofOf)} track={`${track}.practiceProof`} />}
        {data && (
          <StepPager
            track={`${track}.loadPractice`}
            pageNo={data.pageNo}
            pageCount={pageCount}
            busy={busy !== ''}
            text={`第 ${data.pageNo} / ${pageCount} 页 · 共 ${data.total} 条`}
            onOpen={controller.openPage}
          />
        )}
      </Panel>
    </div>
  );
}

/** For whoever is asked for the number of a certificate. */
const proofOf = ({ certificateNo, title }: PracticeRecord) => ({ label: certificateNo, value: certificateNo && title });

/**
 * The number of a tag is renamed to `times` because `count` is already the number of records here.
 * A tag without a number, or with 0, is shown by its name alone.
 */
function PracticeSummary({ page: { count, firstPassRate, averageScore, topTags } }: { readonly page: PracticePage }) {
  // `count` need not equal the total in the pager: practice.test.ts expects 6 from a summary that
  // stands beside a page total of 1.
  const figures = [
    { label: '履历条数', value: count },
    { label: '一次通过率', value: firstPassRate },
    { label: '平均评分', value: averageScore },
  ];
  return (
    <>
      <Figures items={figures} />
      {topTags.length > 0 && (
        <ul className="tv-buttons">
          {topTags.map(({ tag, count: times }) => (
            <li key={tag} className="tv-tag">
              {times ? `${tag} ${times}` : tag}
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

interface PracticeRowProps {
  readonly record: PracticeRecord;
  /**
   * The controller's whole `busy` text, not a flag for this row. The row compares it with its own
   * key to show progress, and with the empty text to disable its button.
   */
  readonly busy: string;
  /**
   * Called both for making a certificate and for copying its link. Only the button's label
   * differs; the controller decides what has to be done.
   */
  readonly onCertify: () => unknown;
  /** What became of it. */
  readonly children: ReactNode;
}

function PracticeRow({ record, busy, onCertify, children }: PracticeRowProps) {
  const translate = useTranslate();
  const { title, score, about, tags, summary, certificateNo, verifyUrl } = record;
  // The score arrives as text, and "—" means there is none, so its tag is left out. The button
  // offers copying as soon as there is a certificate number or a link, while the line about the
  // certificate goes by the number alone.
  return (
    <li className="tv-row is-wrapping">
      <div className="tv-row-main">
        <strong>
          {title} {score !== '—' && <span className="tv-tag">{`${translate('评分')} ${score}`}</span>}
        </strong>
        <small>
          <WholeDates text={[...about, ...tags].join(' · ')} />
        </small>
        {summary && <p className="tv-lines">{summary}</p>}
        <small>{`${translate('实践证明')} · ${translate(certificateNo ? '已生成，可复制核验链接' : '生成后可复制核验链接，对外可验真')}`}</small>
      </div>
      <div className="tv-row-end">
        {children}
        <CommandButton
          look="is-small"
          text={certificateNo || verifyUrl ? '复制核验链接' : '生成证明'}
          busyText="生成中"
          subject={title}
          isBusy={busy === certifying(record)}
          disabled={busy !== ''}
          track={`${track}.applyCertificate`}
          onPress={onCertify}
        />
      </div>
    </li>
  );
}
