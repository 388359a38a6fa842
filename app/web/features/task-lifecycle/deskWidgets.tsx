import { CircleCheck, History, RefreshCw, TriangleAlert } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { useKeptFresh } from '#web/shared/async/useKeptFresh.ts';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { TopbarPageActions } from '#web/shared/ui/TopbarPageActions.tsx';
import { useFocusOnceShown } from '#web/shared/ui/useFocusOnceShown.ts';

/** What the desks and the closing pages of a task share on the screen. They take their texts in Chinese. */

interface DeskState extends SeenRecord<unknown> {
  readonly busy?: unknown;
  /** The command whose outcome is open, or on pages with several buttons the id of each such command. */
  readonly held?: unknown;
  readonly open?: Readonly<Record<string, string>>;
}

interface Desk {
  getState(): DeskState;
  subscribe(listener: () => void): () => void;
  refresh(): Promise<unknown>;
}

/**
 * The desk of a page, read when the page opens, when its address asks for something else, and again and again for what the other side has
 * done. The route mounts the page afresh for each task and each account. A command that is on its way when the page is left goes on to its end.
 */
export function useDesk<Opened extends Desk>(open: () => Opened): Opened {
  const [desk] = useState(open);
  const { readError } = useController(desk);
  const { search } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a notice leads to the same page with another query when something is new.
  useEffect(() => void desk.refresh(), [desk, search]);
  useOnceOnline(readError !== '', () => void desk.refresh());
  // An open command is looked for when the user asks for it.
  useKeptFresh(desk.refresh, () => isAtRest(desk.getState()));
  return desk;
}

const isAtRest = ({ busy, held, open = {} }: DeskState) => !busy && !held && Object.keys(open).length === 0;

interface DeskFrameProps {
  readonly label: string;
  readonly taskId: string;
  readonly seen: SeenRecord<unknown>;
  /** Something runs that a reading would disturb. */
  readonly busy: boolean;
  readonly texts: { readonly reading: string; readonly readAgain: string; readonly check?: string };
  /** The page's name in the element codes. */
  readonly track: string;
  readonly onRefresh: () => unknown;
  readonly children: ReactNode;
}

/** The way back, the button that reads again, and the page itself once there is something to show. */
export function DeskFrame({ label, taskId, seen, busy, texts, track, onRefresh, children }: DeskFrameProps) {
  const translate = useTranslate();
  const { data, isReading, readError } = seen;
  const check = translate(texts.check ?? '核对服务端状态');
  const readAgain = (
    <button className="tv-button" type="button" disabled={busy} data-track={`${track}.reload.2`} onClick={onRefresh}>
      {translate(texts.readAgain)}
    </button>
  );
  return (
    <section className="tv-stack" aria-label={translate(label)}>
      <PageBack to={`/tasks/${pathPart(taskId)}`} label="返回任务详情" />
      <TopbarPageActions>
        <button
          className="tv-button is-quiet"
          type="button"
          aria-label={check}
          title={check}
          aria-busy={isReading}
          disabled={busy}
          data-track={`${track}.reload`}
          onClick={onRefresh}
        >
          <RefreshCw className="tv-icon" aria-hidden />
          <span>{check}</span>
        </button>
      </TopbarPageActions>
      <Notice tone="error" text={readError}>
        {readAgain}
      </Notice>
      {data !== undefined ? children : !readError && <LoadingSkeleton variant="detail" text={texts.reading} />}
    </section>
  );
}

interface DeskSubjectProps {
  /** Translated, as are the title and the values. */
  readonly eyebrow: string;
  readonly title: string;
  /** What is expected. */
  readonly text: string;
  readonly figures: readonly { readonly label: string; readonly value: string }[];
}

/** What a desk is about, and how it stands. */
export function DeskSubject({ eyebrow, title, text, figures }: DeskSubjectProps) {
  const translate = useTranslate();
  return (
    <header className="tv-subject">
      <div>
        <small>{eyebrow}</small>
        <h2>{title}</h2>
        {text && <p>{text}</p>}
      </div>
      <dl className="tv-figures">
        {figures
          .filter(({ value }) => value)
          .map(({ label, value }) => (
            <div key={label}>
              <dt>{translate(label)}</dt>
              <dd>{value}</dd>
            </div>
          ))}
      </dl>
    </header>
  );
}

interface DeskAction {
  readonly label: string;
  readonly track: string;
  readonly disabled?: boolean;
  readonly act: () => unknown;
}

interface OpenCommandNoticeProps {
  readonly label: string;
  /** Why the outcome is open. */
  readonly error: string;
  readonly copy: string;
  readonly busy: boolean;
  /** To look, to send the same again where that may be done, and to let go. */
  readonly actions: readonly DeskAction[];
  /** What was sent. */
  readonly children?: ReactNode;
}

/** A command of which nobody knows what became. Nothing is sent again by itself. */
export function OpenCommandNotice({ label, error, copy, busy, actions, children }: OpenCommandNoticeProps) {
  const translate = useTranslate();
  return (
    <section ref={useFocusOnceShown()} className="tv-notice is-warning" aria-label={translate(label)} tabIndex={-1}>
      <History className="tv-icon" aria-hidden />
      <div>
        <strong>{translate(label)}</strong>
        {error && <p role="alert">{translate(error)}</p>}
        {children}
        <p>{translate(copy)}</p>
        <div className="tv-buttons">
          {actions.map(({ label: name, track, disabled = false, act }) => (
            <button key={track} className="tv-button" type="button" disabled={busy || disabled} data-track={track} onClick={act}>
              {translate(name)}
            </button>
          ))}
        </div>
      </div>
    </section>
  );
}

/** A command that the service's own records show. */
export function ConfirmedNotice({ text, children }: { readonly text: string; readonly children?: ReactNode }) {
  const translate = useTranslate();
  return (
    <section ref={useFocusOnceShown()} className="tv-notice is-success" role="status" tabIndex={-1}>
      <CircleCheck className="tv-icon" aria-hidden />
      <div>
        <strong>{translate(text)}</strong>
        {children}
      </div>
    </section>
  );
}

interface DeskTextProps extends Pick<ComponentProps<'textarea'>, 'rows' | 'required' | 'disabled' | 'placeholder'> {
  readonly label: string;
  /** Where the label alone does not tell it from others. */
  readonly name?: string;
  readonly longest: number;
  readonly hint?: string;
  /** How much is written, where it is not simply all of it. */
  readonly count?: string;
  readonly value: string;
  readonly track: string;
  readonly onChange: (value: string) => void;
}

/** A long text, and how long it is. No key in it sends anything. */
export function DeskText({
  label,
  name = label,
  longest,
  hint,
  value,
  count = `${value.length}/${longest}`,
  track,
  onChange,
  ...field
}: DeskTextProps) {
  const translate = useTranslate();
  return (
    <label className="tv-field">
      <span className="tv-label">
        {translate(label)}
        {field.required && <i aria-hidden="true">*</i>}
      </span>
      <textarea
        {...field}
        className="tv-input"
        aria-label={translate(name)}
        placeholder={field.placeholder && translate(field.placeholder)}
        maxLength={longest}
        value={value}
        data-track={track}
        onChange={({ target }) => onChange(target.value)}
      />
      <span className="tv-field-foot">
        {hint && <span className="tv-hint">{translate(hint)}</span>}
        <span className="tv-count">{count}</span>
      </span>
    </label>
  );
}

/** The draft was made for a version that another one has replaced. */
export function OutdatedDraft({ text, action }: { readonly text: string; readonly action: DeskAction }) {
  const translate = useTranslate();
  return (
    <div className="tv-notice is-warning" role="alert">
      <TriangleAlert className="tv-icon" aria-hidden />
      <p>{translate(text)}</p>
      <button className="tv-button is-small" type="button" disabled={action.disabled} data-track={action.track} onClick={action.act}>
        {translate(action.label)}
      </button>
    </div>
  );
}
