import { ChevronRight } from 'lucide-react';
import { Link, useNavigate } from 'react-router';
import { caseStateOf } from '#web/features/cloud-fde/caseStates.ts';
import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import type { FdeHome, FdeOpenNeed } from '#web/features/cloud-fde/fdeRecords.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { FdeReceptionQueue } from './FdeReceptionQueue.tsx';
import type { WorkspaceController, WorkspaceViewProps } from './workspaceController.ts';

/** What a provider is responsible for, and who waits for one. */
export function WorkView({ controller, home }: WorkspaceViewProps) {
  const { eligible } = home.certification;
  return (
    <div className={eligible ? 'tv-columns' : ''}>
      <div className="tv-panels">
        <OwnCases home={home} />
        {eligible && <OpenNeeds controller={controller} />}
      </div>
      {eligible && <FdeReceptionQueue />}
    </div>
  );
}

function OwnCases({ home }: { readonly home: FdeHome }) {
  const cases = home.cases.filter(({ providerId }) => providerId === currentUserId());
  return (
    <Panel
      title="我负责的"
      text={`我的云认证：${home.certification.eligible ? '有效，可承接新服务' : '尚未取得有效双重认证；原有任务仍需负责或完成交接'}`}
    >
      {cases.length === 0 && <p className="tv-muted">暂无服务记录</p>}
      <ul className="tv-rows">
        {cases.map(({ id, title, state }) => (
          <li key={id}>
            <Link className="tv-row" to={`/cloud-fde/cases/${id}`} data-track="features/cloud-fde/OwnCases.Link">
              <span className="tv-row-main">
                <strong>{title}</strong>
                <small>{caseStateOf(state).next}</small>
              </span>
              <span className="tv-row-end">
                <span className={`tv-tag ${caseStateOf(state).tone}`}>{caseStateOf(state).label}</span>
                <ChevronRight className="tv-icon is-small" aria-hidden />
              </span>
            </Link>
          </li>
        ))}
      </ul>
    </Panel>
  );
}

function OpenNeeds({ controller }: { readonly controller: WorkspaceController }) {
  const { busy } = useController(controller);
  const needs = useLatestRead(fdeApi.getOpenNeeds, [], { fallback: '读取失败，请重试', keepOld: true });
  useAutoRefresh(needs.refresh, () => controller.getState().busy === undefined);
  const navigate = useNavigate();
  const isShown = useIsMounted();

  async function claim(need: FdeOpenNeed) {
    const isClaimed = await controller.claim(need);
    // Whoever has gone on to something else meanwhile is not called back.
    if (isClaimed && isShown.current) void navigate(`/cloud-fde/cases/${need.id}`);
    else needs.refresh();
  }

  return (
    <Panel title="待承接需求">
      {needs.error && (
        <p className="tv-error" role="alert">
          {needs.error}
        </p>
      )}
      {needs.data?.length === 0 && <p className="tv-muted">暂时没有可承接需求</p>}
      <ul className="tv-rows">
        {needs.data?.map((need) => (
          <li key={need.id} className="tv-row is-wrapping">
            <div className="tv-row-main">
              <strong>{need.title}</strong>
            </div>
            <div className="tv-row-end">
              <CommandButton
                look="is-small"
                text="承接并建立任务群"
                subject={need.title}
                disabled={busy !== undefined}
                track="features/cloud-fde/OpenNeeds.claim"
                onPress={() => void claim(need)}
              />
            </div>
          </li>
        ))}
      </ul>
    </Panel>
  );
}
