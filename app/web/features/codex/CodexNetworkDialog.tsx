import { CircleCheck, CircleX, Copy } from 'lucide-react';
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { type CodexNetworkReport, networkModes } from '#web/shared/connector/codexAccess.ts';
import { type NetworkSettingsRequest, networkSettingsEvent } from '#web/shared/connector/userRequests.ts';
import { useUserRequest } from '#web/shared/connector/useUserRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { createCodexNetwork } from './codexNetwork.ts';
import './CodexDialogs.css';

/** Shows why Codex did not reach its model service, and lets the user choose another way there. */
export function CodexNetworkDialog() {
  const [request, finish] = useUserRequest<NetworkSettingsRequest>(networkSettingsEvent, {
    busy: '请先完成当前网络设置窗口中的操作。',
    cancelled: '模型连接未完成，可通过“网络设置”继续检查代理和网络。',
  });
  return request && <NetworkDialog key={request.id} retry={request.retry} onFinish={finish} />;
}

const modeLabels: Record<(typeof networkModes)[number], string> = {
  auto: '自动使用系统 / 环境代理',
  manual: '指定本机代理',
  direct: '直接连接',
};

const CODEX_FAILURE_LABELS = new Map([
  ['CODEX_CONFIG_ERROR', '启动配置不兼容'],
  ['CODEX_VERSION_UNSUPPORTED', 'Codex 版本不支持连接参数'],
  ['CODEX_SANDBOX_ERROR', 'Windows 沙箱初始化失败'],
  ['AUTH_REQUIRED', '登录已失效'],
  ['MODEL_UNAVAILABLE', '账号无法使用该模型'],
  ['CODEX_PROXY_ERROR', '代理连接失败'],
  ['CODEX_TLS_ERROR', '证书校验失败'],
  ['CODEX_NETWORK_ERROR', '模型服务网络失败'],
  ['CODEX_PROCESS_EXIT', '进程退出，原因尚未明确'],
]);

interface NetworkDialogProps {
  /** Whether a connection waits for the settings. */
  readonly retry: boolean;
  readonly onFinish: (success: boolean) => void;
}

function NetworkDialog({ retry, onFinish }: NetworkDialogProps) {
  const translate = useTranslate();
  const [network] = useState(() => createCodexNetwork(() => onFinish(true)));
  const { settings, report, isChecked, busy, notice, error } = useController(network);
  useEffect(() => {
    void network.check();
    return network.stop;
  }, [network]);

  const heading = useRef<HTMLHeadingElement>(null);
  const cancel = () => onFinish(false);
  const save = (event: FormEvent) => {
    event.preventDefault();
    void network.save();
  };
  const lead = retry
    ? 'Codex 连接未完成。请查看进程诊断与网络状态，保存设置后可重试连接。'
    : '查看 Codex 版本、最近一次执行状态及服务连接。代理设置只用于本机 Codex。';

  return (
    <ModalDialog open label={translate('Codex 连接诊断')} onCancel={cancel} initialFocus={heading}>
      <form onSubmit={save}>
        <DialogHead
          title={translate('Codex 连接诊断')}
          closeLabel={translate('关闭连接诊断')}
          track="features/messaging/CodexNetworkDialog.finish"
          heading={heading}
          onClose={cancel}
        >
          {translate(lead)}
        </DialogHead>
        <div className="tv-dialog-body">
          {report && <ProcessFacts report={report} />}
          <SelectField
            title="连接方式"
            options={Object.entries(modeLabels)}
            value={settings.mode}
            disabled={busy}
            track="features/messaging/CodexNetworkDialog.setMode"
            onChange={(chosen) => network.setMode(networkModes.find((mode) => mode === chosen) ?? 'auto')}
          />
          {settings.mode === 'manual' && (
            <TextField
              title="本机代理地址"
              hint="填写代理软件提供的 HTTP / Mixed 或 SOCKS 地址，无需执行命令。"
              maxLength={512}
              autoComplete="off"
              spellCheck={false}
              placeholder="http://127.0.0.1:端口"
              value={settings.proxyUrl}
              disabled={busy}
              track="features/messaging/CodexNetworkDialog.setProxyUrl"
              onChange={network.setProxyUrl}
            />
          )}
          <p className="tv-hint">{translate('使用 Codex 默认传输，保留所选代理设置。')}</p>
          {report && isChecked && <CheckResults report={report} busy={busy} onCopy={network.copyReport} />}
          {busy && (
            <p className="codex-status" role="status">
              <span className="tv-spinner" aria-hidden />
              {translate('正在检测网络，请稍候…')}
            </p>
          )}
          {notice && <p role="status">{translate(notice)}</p>}
          {error && (
            <p className="tv-error" role="alert">
              {translate(error)}
            </p>
          )}
        </div>
        <footer className="tv-dialog-foot">
          <CommandButton text="取消" track="features/messaging/CodexNetworkDialog.finish.2" onPress={cancel} />
          <CommandButton
            text="重新检测"
            disabled={busy}
            track="features/messaging/CodexNetworkDialog.check"
            onPress={() => network.check()}
          />
          <CommandButton
            look="is-primary"
            text={retry ? '保存并重试连接' : '保存设置'}
            disabled={busy}
            track="features/messaging/CodexNetworkDialog.save"
          />
        </footer>
      </form>
    </ModalDialog>
  );
}

function ProcessFacts({ report: { runtime, lastExecution } }: { readonly report: CodexNetworkReport }) {
  const translate = useTranslate();
  return (
    <div className="tv-well">
      <p>{`${translate('Codex 版本：')}${runtime.version || '—'}`}</p>
      {lastExecution && (
        <p>
          {translate('上次执行：')}
          {translate(CODEX_FAILURE_LABELS.get(lastExecution.classification) ?? '执行未完成')}
          {translate('；退出码 ')}
          {lastExecution.exitCode ?? translate('未知')}
          {translate('，执行事件 ')}
          {lastExecution.eventCount}
          {translate(' 条。')}
        </p>
      )}
    </div>
  );
}

interface CheckResultsProps {
  readonly report: CodexNetworkReport;
  readonly busy: boolean;
  readonly onCopy: () => void;
}

function CheckResults({ report: { source, proxy, warning, checks }, busy, onCopy }: CheckResultsProps) {
  const translate = useTranslate();
  return (
    <section className="codex-results" aria-label={translate('检测结果')}>
      <p>{`${translate('当前路径：')}${source}${proxy && `（${proxy}）`}`}</p>
      {warning && <p className="codex-warning">{warning}</p>}
      <ul className="tv-ticks">
        {checks.map(({ name, reachable, detail }) => (
          <li key={name} className={reachable ? undefined : 'tv-error'}>
            {reachable ? <CircleCheck className="tv-icon" aria-hidden /> : <CircleX className="tv-icon" aria-hidden />}
            {`${name}：${detail}`}
          </li>
        ))}
      </ul>
      <p className="tv-hint">{translate('检测不携带登录 Token。服务有响应不代表模型验证已通过。')}</p>
      <button
        className="tv-button is-small"
        type="button"
        disabled={busy}
        data-track="features/messaging/CodexNetworkDialog.copyReport"
        onClick={onCopy}
      >
        <Copy className="tv-icon is-small" aria-hidden />
        {translate('复制检测结果')}
      </button>
    </section>
  );
}
