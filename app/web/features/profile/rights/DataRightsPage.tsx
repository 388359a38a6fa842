import { Hourglass } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useRecordController } from '#web/shared/commands/recordController.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { ButtonOutcome } from '#web/shared/ui/ButtonOutcome.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { OutcomeNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { accountRightsApi, type DataExport, type DataRightsRequest } from './accountRightsApi.ts';
import { exportReadiness, isWithdrawableRequest } from './dataExports.ts';
import { createDataRightsController, type ExportType, isCopy, isWithdrawal, opening, withdrawing } from './dataRightsController.ts';
import { ExportResult } from './ExportResult.tsx';
import { requestStates, requestTypes } from './requestLabels.ts';

const track = 'pages/DataRightsPage';

/** Where users see what the platform knows about them, take a copy, and stop what they have set going. */
export default function DataRightsPage() {
  const translate = useTranslate();
  const controller = useRecordController(createDataRightsController);
  const { data: requests, isReading, readError, busy, outcome } = useController(controller);
  useAutoRefresh(controller.refresh, () => busy === '', toldByNotices);
  const [opened, setOpened] = useState<{ readonly isCopy: boolean; readonly result: DataExport }>();
  const open = (request: DataRightsRequest) => void controller.open(request, (result) => setOpened({ isCopy: isCopy(request), result }));
  const askButton = (type: ExportType, text: string, look: string, code: string) => (
    <CommandButton
      look={look}
      text={text}
      busyText="正在备妥…"
      isBusy={busy === type}
      disabled={busy !== ''}
      track={`${track}.${code}`}
      onPress={() => controller.ask(type)}
    />
  );
  const readAgain = () => {
    controller.clearOutcome();
    void controller.refresh();
  };
  return (
    <div className="tv-stack">
      <PageSubject
        eyebrow="账号与隐私"
        text="你可以查阅平台持有的与你相关的数据，或导出一份副本。申请会当场备妥并发站内通知，在下方「我的申请」里查看或下载；平台不保存导出内容本身，只保留交付回执。"
      />
      <Notice tone="error" text={translate(readError)} />
      {/* The button may be gone with what was withdrawn. */}
      <OutcomeNotice outcome={outcome && isWithdrawal(outcome.of) ? outcome : undefined} />
      {(requests || readError) && <ClosureProgress requests={requests} busy={busy} onWithdraw={controller.withdraw} />}
      <div className="tv-panels">
        <Panel title="提交申请" text="更正资料与注销账号请在小程序「数据权利」页办理">
          <div className="tv-buttons">
            {askButton('access', '查阅我的数据', 'is-primary', 'submit')}
            {askButton('copy', '获取数据副本', '', 'submit.2')}
            <ButtonOutcome outcome={outcome} of={['access', 'copy']} />
          </div>
        </Panel>
        {opened && <ExportResult key={opened.result.receiptHash} {...opened} onClose={() => setOpened(undefined)} />}
        <Panel
          title="我的申请"
          text="查阅与副本清单 15 分钟有效，过期后点击会按相同范围重新生成"
          aside={<RefreshButton isReading={isReading} track={`${track}.load`} onPress={readAgain} />}
        >
          {!requests && isReading && <LoadingSkeleton variant="rows" text="正在读取…" />}
          {requests?.length === 0 && <p className="tv-muted">{translate('暂无申请记录。')}</p>}
          {requests && requests.length > 0 && (
            <ul className="tv-rows">
              {requests.map((request) => (
                <RequestRow key={request.id} request={request} busy={busy} onWithdraw={controller.withdraw} onOpen={open}>
                  <ButtonOutcome outcome={outcome} of={[opening(request)]} />
                </RequestRow>
              ))}
            </ul>
          )}
          <ProofDetails items={requests?.map(proofOf) ?? []} track={`${track}.proof`} />
        </Panel>
      </div>
    </div>
  );
}

const submittedText = ({ submittedAt }: DataRightsRequest) => `提交于 ${timeText(submittedAt)}`;

/** One fold for the whole list: who has to quote a number finds it by kind and time. */
const proofOf = (request: DataRightsRequest) => ({
  label: `申请号 ${request.id}`,
  value: `${requestTypes.get(request.requestType) ?? '数据权利申请'} · ${submittedText(request)}`,
});

interface RequestProps {
  readonly busy: string;
  readonly onWithdraw: (request: DataRightsRequest) => unknown;
}

interface RequestRowProps extends RequestProps {
  readonly request: DataRightsRequest;
  readonly onOpen: (request: DataRightsRequest) => void;
  /** What became of its buttons. */
  readonly children: ReactNode;
}

function RequestRow({ request, busy, onWithdraw, onOpen, children }: RequestRowProps) {
  const translate = useTranslate();
  const { requestType, currentStatus } = request;
  const { label, look } = requestStates.get(currentStatus) ?? { label: currentStatus || '处理中', look: '' };
  const { ready, expired } = exportReadiness(request);
  return (
    <li className="tv-row is-wrapping">
      <div className="tv-row-main">
        <strong>
          {translate(requestTypes.get(requestType) ?? '数据权利申请')} <span className={`tv-tag ${look}`}>{translate(label)}</span>
        </strong>
        <small>{submittedText(request)}</small>
      </div>
      <div className="tv-row-end">
        {children}
        {isWithdrawableRequest(request) && (
          <CommandButton
            look="is-small"
            text="撤回申请"
            subject={submittedText(request)}
            busyText="撤回中…"
            isBusy={busy === withdrawing(request)}
            disabled={busy !== ''}
            track={`${track}.withdraw.2`}
            onPress={() => onWithdraw(request)}
          />
        )}
        {ready && (
          <CommandButton
            look="is-small"
            text={`${expired ? '重新生成并' : ''}${isCopy(request) ? '下载副本' : '查看数据'}`}
            busyText="读取中…"
            subject={submittedText(request)}
            isBusy={busy === opening(request)}
            disabled={busy !== ''}
            track={`${track}.open`}
            onPress={() => onOpen(request)}
          />
        )}
      </div>
    </li>
  );
}

/** What stands between the user and the end of the account. It is read whenever the requests have been, and stands for itself. */
function ClosureProgress({ requests, busy, onWithdraw }: RequestProps & { readonly requests: readonly DataRightsRequest[] | undefined }) {
  const translate = useTranslate();
  const { data: closure } = useLatestRead(readOpenClosure, [requests], { keepOld: true, fallback: '' });
  if (!closure) return null;
  const { currentStatus, inCoolingPeriod, eligibleAt } = closure;
  return (
    <section className="tv-notice is-warning">
      <Hourglass className="tv-icon" aria-hidden />
      <div>
        <strong>{`${translate('账号注销进度')} · ${translate(requestStates.get(currentStatus)?.label ?? '处理中')}`}</strong>
        <p>{submittedText(closure)}</p>
        <p>
          {inCoolingPeriod
            ? `冷静期至 ${timeText(eligibleAt, '提交后 7 天')}，期间可随时撤回；期满后由平台人工核验阻断项再执行。`
            : translate('冷静期已满，等待平台人工核验阻断项后执行；执行前仍可撤回。')}
        </p>
      </div>
      <CommandButton
        look="is-small"
        text="撤回注销申请"
        busyText="撤回中…"
        isBusy={busy === withdrawing(closure)}
        disabled={busy !== ''}
        track={`${track}.withdraw`}
        onPress={() => onWithdraw(closure)}
      />
    </section>
  );
}

const readOpenClosure = (signal: AbortSignal) =>
  accountRightsApi.accountClosures(signal).then(
    (closures) => closures.find(isWithdrawableRequest),
    () => undefined,
  );
