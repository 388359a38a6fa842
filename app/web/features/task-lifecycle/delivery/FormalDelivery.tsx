import { Download, FileText } from 'lucide-react';
import { useEffect, useState } from 'react';
import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import type { FormalNode } from '#web/features/task-lifecycle/taskRecords.ts';
import { createControllerFrame, useController } from '#web/shared/commands/controllerFrame.ts';
import { createOperations } from '#web/shared/commands/runOperation.ts';
import { attachmentSizeLabel, safeDownloadName } from '#web/shared/files/attachments.ts';
import { saveBytes } from '#web/shared/files/saveBytes.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RichText } from '#web/shared/ui/RichText.tsx';
import { downloadDeliveryFile } from './deliveryFile.ts';

interface FormalDeliveryProps {
  readonly node: FormalNode;
  readonly eyebrow?: string;
  /** Translated. */
  readonly title: string;
  /** The page's name in the element codes. */
  readonly track: string;
}

const evidenceLabels = new Map([
  ['check', '核验'],
  ['url', '链接'],
]);

/** The version that was delivered last, as the service keeps it: its text, its files and its evidence. */
export function FormalDelivery({ node, eyebrow, title, track }: FormalDeliveryProps) {
  const translate = useTranslate();
  const { content, note, submitTime, links, aiLabel, evidence } = node.delivery;
  return (
    <>
      <section className="tv-panel" aria-label={title}>
        <TaskClosureHeading eyebrow={eyebrow} title={title} aside={submitTime && timeText(submitTime)} />
        {aiLabel && <p className="tv-hint">{translate(aiLabel)}</p>}
        <RichText text={content} />
        {note && <p className="tv-muted">{`${translate('版本说明')}：${note}`}</p>}
        <FormalFiles node={node} track={track} />
        {links.length > 0 && <EarlierResults links={links} track={track} />}
      </section>
      <Panel title="逐项验收证据" heading="h3" aria-label={translate('交付证据')}>
        {evidence.length > 0 ? (
          <dl className="tv-facts">
            {evidence.map(({ type, label: name, value }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the evidence of a version does not change.
              <div key={at} className={value.length > 12 ? 'is-wide' : undefined}>
                <dt>{`${translate(evidenceLabels.get(type) ?? '说明')} · ${name}`}</dt>
                <dd className="tv-lines">{value}</dd>
              </div>
            ))}
          </dl>
        ) : (
          <p className="tv-hint">{translate('本版本未附证据。')}</p>
        )}
      </Panel>
    </>
  );
}

function FormalFiles({ node: { id, delivery }, track }: Pick<FormalDeliveryProps, 'node' | 'track'>) {
  const translate = useTranslate();
  const [downloads] = useState(createDownloads);
  const { running, error } = useController(downloads);
  useEffect(() => downloads.stop, [downloads]);
  if (delivery.files.length === 0) return <p className="tv-hint">{translate('本版本未附正式文件。')}</p>;
  return (
    <>
      <ul className="tv-rows" aria-label={translate('交付文件')}>
        {delivery.files.map(({ name, byteSize }, at) => {
          const isRunning = running === at;
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a file of a version is known by its place alone.
            <li key={at} className="tv-row">
              <FileText className="tv-icon" aria-hidden />
              <div className="tv-row-main">
                <strong>{name || translate('交付文件')}</strong>
                <small>{attachmentSizeLabel(byteSize ?? 0)}</small>
              </div>
              <button
                className="tv-button is-small"
                type="button"
                disabled={running !== undefined}
                aria-busy={isRunning}
                data-track={`${track}.download`}
                onClick={() => downloads.save(id, delivery.version, at, name)}
              >
                {isRunning ? <span className="tv-spinner" /> : <Download className="tv-icon is-small" aria-hidden />}
                {translate(isRunning ? '下载中…' : '下载正式文件')}
              </button>
            </li>
          );
        })}
      </ul>
      <Notice tone="error" text={error} />
    </>
  );
}

/** One file at a time. */
function createDownloads() {
  const initial: { readonly running?: number | undefined; readonly error: string } = { error: '' };
  const frame = createControllerFrame({ initial, isCurrent: captureSession() });
  const perform = createOperations(frame.run, {
    setRunning: (isRunning) => !isRunning && frame.set({ running: undefined }),
    setError: (error) => frame.set({ error }),
  });
  return {
    getState: frame.getState,
    subscribe: frame.subscribe,
    stop: frame.stop,
    save: (nodeId: string, version: number, at: number, name: string) =>
      perform(async (signal, alive) => {
        frame.set({ running: at });
        const bytes = await downloadDeliveryFile(nodeId, version, at, signal);
        if (alive()) saveBytes(bytes, name ? safeDownloadName(name) : '交付文件');
      }, '交付文件下载失败'),
  };
}

function EarlierResults({ links, track }: { readonly links: readonly string[]; readonly track: string }) {
  const translate = useTranslate();
  return (
    <>
      <h3>{translate('历史成果链接')}</h3>
      <ul className="tv-rows">
        {links.map((link) => (
          <li key={link}>
            {/^https?:\/\//i.test(link) ? (
              <a href={link} target="_blank" rel="noreferrer" data-track={`${track}.a`}>
                {link}
              </a>
            ) : (
              translate('不可访问的历史链接')
            )}
          </li>
        ))}
      </ul>
    </>
  );
}
