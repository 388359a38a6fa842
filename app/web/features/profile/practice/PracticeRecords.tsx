import { Link } from 'react-router';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useRecordDesk } from '#web/shared/commands/recordDesk.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useKeyedText } from '#web/shared/i18n/keyedText.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { OutcomeNotice } from '#web/shared/ui/FollowedNotice.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { StepPager } from '#web/shared/ui/StepPager.tsx';
import { certifying, createPracticeDesk, pageSize } from './practiceDesk.ts';
import type { PracticePage, PracticeRecord } from './practiceRecords.ts';

const track = 'pages/MePage';

/** The work that was accepted of the user. */
export function PracticeRecords() {
  const text = useKeyedText();
  const translate = useTranslate();
  const desk = useRecordDesk(createPracticeDesk);
  const { data, isReading, readError, busy, outcome } = useController(desk);
  const pageCount = Math.max(1, Math.ceil((data?.total ?? 0) / pageSize));
  return (
    <div className="tv-panels">
      <section className="tv-panel">
        <header className="tv-panel-head">
          <h2>{text('me.practice.title')}</h2>
          <p>{text('me.practice.desc')}</p>
          <Link className="tv-button is-link is-small" to="/tasks" data-track={`${track}.Link`}>
            {text('me.practice.goTasks')}
          </Link>
        </header>
        <Notice tone="error" text={translate(readError)}>
          <RefreshButton isReading={isReading} track={`${track}.load.2`} onPress={desk.refresh} />
        </Notice>
        <OutcomeNotice outcome={outcome} />
        {!data && isReading && <LoadingSkeleton variant="rows" text={text('me.practice.loading')} />}
        {data && <PracticeSummary page={data} />}
        {data?.list.length === 0 && (
          <div className="tv-empty">
            <h3>{text('me.practice.empty')}</h3>
            <p>{text('me.practice.empty.hint')}</p>
          </div>
        )}
        {data && data.list.length > 0 && (
          <ul className="tv-rows">
            {data.list.map((record) => (
              <PracticeRow key={record.id} record={record} busy={busy} onCertify={() => desk.certify(record)} />
            ))}
          </ul>
        )}
        {data && (
          <StepPager
            track={`${track}.loadPractice`}
            pageNo={data.pageNo}
            pageCount={pageCount}
            busy={isReading || busy !== ''}
            text={`第 ${data.pageNo} / ${pageCount} 页 · 共 ${data.total} 条`}
            onOpen={desk.openPage}
          />
        )}
      </section>
    </div>
  );
}

function PracticeSummary({ page: { count, firstPassRate, averageScore, topTags } }: { readonly page: PracticePage }) {
  const text = useKeyedText();
  const figures = [
    { label: text('me.practice.count'), value: count },
    { label: text('me.practice.firstPass'), value: firstPassRate },
    { label: text('me.practice.avgScore'), value: averageScore },
  ];
  return (
    <>
      <dl className="tv-figures">
        {figures.map(({ label, value }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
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
  readonly busy: string;
  readonly onCertify: () => unknown;
}

function PracticeRow({ record, busy, onCertify }: PracticeRowProps) {
  const text = useKeyedText();
  const { title, score, about, tags, summary, certificateNo, verifyUrl } = record;
  return (
    <li className="tv-row is-wrapping">
      <div className="tv-row-main">
        <strong>
          {title} <span className="tv-tag">{`${text('me.practice.score')} ${score}`}</span>
        </strong>
        <small>{[...about, ...tags].join(' · ')}</small>
        {summary && <p className="tv-lines">{summary}</p>}
        <small>{`${text('me.practice.certificate')} · ${certificateNo || text('me.practice.certificate.hint')}`}</small>
      </div>
      <div className="tv-row-end">
        <CommandButton
          look="is-small"
          text={text(certificateNo || verifyUrl ? 'me.practice.certificate.copy' : 'me.practice.certificate.create')}
          busyText={text('me.practice.certificate.creating')}
          isBusy={busy === certifying(record)}
          disabled={busy !== ''}
          track={`${track}.applyCertificate`}
          onPress={onCertify}
        />
      </div>
    </li>
  );
}
