import { useEffect } from 'react';
import { Link } from 'react-router';
import { FdeButton } from '#web/features/cloud-fde/FdeButton.tsx';
import { FdeField } from '#web/features/cloud-fde/FdeField.tsx';
import { Folded } from '#web/features/cloud-fde/Folded.tsx';
import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { runStateLabel } from '#web/shared/format/statusLabels.ts';
import { UnsentDraft } from '#web/shared/ui/commandNotices.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { RichText } from '#web/shared/ui/RichText.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import type { FdeCaseController } from './fdeCaseController.ts';

const track = 'features/cloud-fde/AgentRun';
const sandboxModes = [
  ['read-only', '只读检查'],
  ['workspace-write', '读写项目目录'],
] as const;

/** The provider hands work to an agent of their own. Only they see what comes of it, until they share it. */
export function AgentRun({ controller }: { readonly controller: FdeCaseController }) {
  const { draft, busy } = useController(controller);
  return (
    <Folded title="私密智能体执行">
      <div className="tv-pair">
        <AgentChoice controller={controller} />
        <SelectField
          title="操作权限"
          value={draft.sandboxMode}
          options={sandboxModes}
          disabled={busy !== undefined}
          track={`${track}.sandboxMode`}
          onChange={(sandboxMode) => controller.edit({ sandboxMode })}
        />
      </div>
      <FdeField controller={controller} name="instruction" title="根据目标、资料和输出要求整理执行指令" rows={3} />
      <FdeField controller={controller} name="workingDirectory" title="本地项目绝对目录（读写时必填）" />
      <div className="tv-buttons">
        <FdeButton controller={controller} name="run" text="转交我的智能体" disabled={draft.agentId.trim() === ''} />
      </div>
      {draft.runId && <RunResult key={draft.runId} runId={draft.runId} />}
      <p className="tv-hint">
        请先核对结果，再通过“AI 结果”或“白话解释”分享。
        <Link to="/agents?view=mine" data-track={`${track}.Link`}>
          管理我的智能体
        </Link>
      </p>
    </Folded>
  );
}

/** What the provider was writing when the case went on without it. What an agent has got stays in the form, too. */
export const UnsentInstruction = ({ controller }: { readonly controller: FdeCaseController }) => (
  <UnsentDraft controller={controller} fields={['instruction']} isOpen={() => controller.getState().draft.runId !== ''} track={track} />
);

/** Without a list of agents, the provider names one. */
function AgentChoice({ controller }: { readonly controller: FdeCaseController }) {
  const { draft, busy } = useController(controller);
  const agents = useLatestRead(fdeApi.getAgents, [], { fallback: '' }).data ?? [];
  const suggested = (agents.find(({ isOnline }) => isOnline) ?? agents[0])?.id;
  useEffect(() => {
    if (suggested && !controller.getState().draft.agentId) controller.edit({ agentId: suggested });
  }, [controller, suggested]);

  if (agents.length === 0) return <FdeField controller={controller} name="agentId" title="我的智能体编号" />;
  return (
    <SelectField
      title="选择执行智能体"
      value={draft.agentId}
      options={agents.map(({ id, name, isOnline }) => [id, `${name || `智能体 #${id}`} · ${isOnline ? '在线' : '离线'}`])}
      disabled={busy !== undefined}
      track={`${track}.agentId`}
      onChange={(agentId) => controller.edit({ agentId })}
    />
  );
}

function RunResult({ runId }: { readonly runId: string }) {
  const { data, isReading, error, refresh } = useLatestRead((signal) => fdeApi.getRun(runId, signal), [runId], {
    fallback: '执行结果读取失败',
    keepOld: true,
  });
  return (
    <>
      <div className="tv-buttons">
        <RefreshButton label="刷新执行结果" look="is-quiet" isReading={isReading} track={`${track}.refresh`} onPress={refresh} />
        {data && <span className="tv-status">{`执行状态：${runStateLabel(data.status)}`}</span>}
      </div>
      {error && (
        <p className="tv-error" role="alert">
          {error}
        </p>
      )}
      {data && (
        <div className="tv-well">{data.reply ? <RichText text={data.reply} /> : <p>等待已配置的执行端处理，不会伪造成功结果。</p>}</div>
      )}
    </>
  );
}
