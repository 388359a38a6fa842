import { FolderOpen } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { registerLocalWorkspace } from '#web/shared/connector/localSessions.ts';
import { desktopDownloadUrl } from '#web/shared/desktop/clientDownload.ts';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import {
  type AgentPreferences,
  agentPreferencesKey,
  type Effort,
  effortLevels,
  longestDirectory,
  type PermissionChoice,
  permissionChoices,
  preferencesInForce,
  toAgentPreferences,
} from './agentPreferences.ts';
import { useDirectoryChoice } from './useDirectoryChoice.ts';
import './agentRunOptions.css';

interface OptionProps<Value> {
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  readonly disabled: boolean;
}

const permissionLabels: Readonly<Record<PermissionChoice, string>> = {
  '': '跟随智能体设置',
  'read-only': '只读',
  'workspace-write': '读写指定目录',
};

/** What the agent may do on this computer. */
export function AgentPermission({ value, onChange, disabled }: OptionProps<PermissionChoice>) {
  const translate = useTranslate();
  return (
    <label className="agent-option">
      {translate('操作权限')}
      <select
        className="tv-select"
        value={value}
        disabled={disabled}
        data-track="features/messaging/agentRunOptions.permission"
        onChange={({ target }) => onChange(permissionChoices.find((choice) => choice === target.value) ?? '')}
      >
        {permissionChoices.map((choice) => (
          <option key={choice} value={choice}>
            {translate(permissionLabels[choice])}
          </option>
        ))}
      </select>
    </label>
  );
}

/** How hard the agent thinks. */
export function AgentEffort({ value, onChange, disabled }: OptionProps<Effort>) {
  const translate = useTranslate();
  return (
    <label className="agent-option">
      Effort
      <select
        className="tv-select"
        aria-label={translate('智能体推理强度 effort')}
        value={value}
        disabled={disabled}
        data-track="features/messaging/agentRunOptions.effort"
        onChange={({ target }) => onChange(effortLevels.find((level) => level === target.value) ?? value)}
      >
        {effortLevels.map((level) => (
          <option key={level}>{level}</option>
        ))}
      </select>
    </label>
  );
}

export interface AgentWorkingDirectoryProps extends OptionProps<string> {
  /** While a folder is being chosen nothing can be sent. */
  readonly onBusyChange: (busy: boolean) => void;
  readonly permission: PermissionChoice;
  readonly defaultSandboxMode: string | undefined;
}

/** The folder in which the agent works. */
export function AgentWorkingDirectory({
  value,
  onChange,
  onBusyChange,
  disabled,
  permission,
  defaultSandboxMode,
}: AgentWorkingDirectoryProps) {
  const translate = useTranslate();
  const { isChoosing, error, choose } = useDirectoryChoice({ onChoose: onChange, onBusyChange });
  const writes = permission === 'workspace-write' || (permission === '' && defaultSandboxMode !== 'read-only');
  const hint = isChoosing
    ? '请在这台电脑弹出的窗口中选择文件夹'
    : writes
      ? '当前为读写权限，请先选择本机文件夹或填写执行电脑上的项目路径'
      : '选择本机文件夹，或填写执行电脑上的项目路径';
  return (
    <div className="agent-directory">
      <label className="agent-option">
        {translate('本地工作目录')}
        <input
          className="tv-input"
          maxLength={longestDirectory}
          placeholder={translate(writes ? '必填（读写权限），例如 D:\\product\\vizid-sys' : '可选（只读模式），留空使用临时目录')}
          value={value}
          disabled={disabled || isChoosing}
          data-track="features/messaging/agentRunOptions.directory"
          onChange={({ target }) => onChange(target.value)}
        />
      </label>
      <button
        className="tv-button is-small"
        type="button"
        disabled={disabled || isChoosing}
        aria-busy={isChoosing}
        data-track="features/messaging/agentRunOptions.choose"
        onClick={choose}
      >
        {isChoosing ? <span className="tv-spinner" aria-hidden="true" /> : <FolderOpen className="tv-icon is-small" aria-hidden />}
        {translate(isChoosing ? '正在选择…' : '选择目录')}
      </button>
      {error ? (
        <p className="tv-error" role="alert">
          {error}{' '}
          {!desktopBridge() && (
            <a href={desktopDownloadUrl} download data-track="features/messaging/agentRunOptions.download">
              {translate('下载客户端')}
            </a>
          )}
        </p>
      ) : (
        <p className="tv-hint">{translate(hint)}</p>
      )}
    </div>
  );
}

export interface AgentPreferenceControls extends AgentPreferences {
  readonly setPermission: (permission: PermissionChoice) => void;
  readonly setWorkingDirectory: (workingDirectory: string) => void;
  readonly setEffort: (effort: Effort) => void;
}

/** What the user chose for private runs in this conversation. It holds for whichever agent is called there. */
export function useAgentPreferences(
  userId: string | null,
  conversationId: string,
  agentId: string,
  agentEffort: string | undefined,
): AgentPreferenceControls {
  const key = agentPreferencesKey(2, userId, conversationId);
  const olderKey = agentPreferencesKey(1, userId, conversationId, agentId);
  const stored = useMemo(() => readPreferences(key) ?? readPreferences(olderKey), [key, olderKey]);
  // Kept here too: the storage may be full.
  const [changed, setChanged] = useState<{ readonly key: string; readonly preferences: Partial<AgentPreferences> }>();
  const chosen = changed?.key === key ? changed.preferences : stored;
  const inForce = preferencesInForce(chosen, agentEffort);
  const { workingDirectory } = inForce;

  useEffect(() => {
    const older = readPreferences(olderKey);
    if (key && older && !readPreferences(key)) preferencesAt(key).write(older);
  }, [key, olderKey]);

  useEffect(() => {
    // Not each letter of a path that is being typed.
    const timer = setTimeout(() => registerLocalWorkspace(userId, workingDirectory), typingPauseMs);
    return () => clearTimeout(timer);
  }, [userId, workingDirectory]);

  function change(change: Partial<AgentPreferences>): void {
    if (!key || !agentId || currentUserId() !== userId) return;
    const preferences = { ...(chosen ?? inForce), ...change };
    preferencesAt(key).write(preferences);
    setChanged({ key, preferences });
  }
  return {
    ...inForce,
    setPermission: (permission) => change({ permission }),
    setWorkingDirectory: (directory) => change({ workingDirectory: directory }),
    setEffort: (effort) => change({ effort }),
  };
}

const typingPauseMs = 600;

const preferencesAt = (key: string) => storedRecord('local', key, toAgentPreferences);
const readPreferences = (key: string) => (key ? preferencesAt(key).read() : undefined);
