import { type ReactNode, useEffect, useState } from 'react';
import { Link } from 'react-router';
import { FdeOutcome } from '#web/features/cloud-fde/FdeOutcome.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { keepInView } from '#web/shared/ui/CatalogTabs.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { CertificationView } from './CertificationView.tsx';
import { EarningsView } from './EarningsView.tsx';
import { HandoffNotices } from './HandoffNotices.tsx';
import { LearningView } from './LearningView.tsx';
import { WorkView } from './WorkView.tsx';
import './fdeWorkspace.css';
import { type WorkspaceViewProps, workspaceControllerOf } from './workspaceController.ts';

export type FdeWorkspaceView = keyof typeof views;

const views = {
  work: WorkView,
  certification: CertificationView,
  earnings: EarningsView,
  learning: LearningView,
} satisfies Record<string, (props: WorkspaceViewProps) => ReactNode>;

export const isWorkspaceView = (view: string): view is FdeWorkspaceView => Object.hasOwn(views, view);

/** What users do with the cloud FDE apart from a single case: as providers, and with their points. */
export function FdeWorkspace({ view }: { readonly view: FdeWorkspaceView }) {
  const [controller] = useState(() => workspaceControllerOf());
  const { data, readError } = useController(controller.record);
  useEffect(() => void controller.refresh(), [controller]);
  useAutoRefresh(controller.refresh, () => controller.getState().busy === undefined);
  const View = views[view];
  return (
    <div className="tv-stack">
      <PageBack to="/messages" label="返回消息" />
      <FdeTabs view={view} />
      <PageSubject text="帮你办事，带你用懂 AI；持续跟到实际落地。" />
      <FdeOutcome controller={controller} />
      <HandoffNotices controller={controller} />
      {data ? <View controller={controller} home={data} /> : !readError && <LoadingSkeleton variant="rows" text="正在读取真实服务数据…" />}
    </div>
  );
}

const tabs = [
  ['home', '我的服务'],
  ['new', '发起需求'],
  ['work', '我负责的'],
  ['certification', '认证与考核'],
  ['earnings', '积分与收益'],
  ['learning', '我的提问与解释收藏'],
] as const;

/** The directory stands behind "我的服务". */
export const FdeTabs = ({ view }: { readonly view: FdeWorkspaceView | 'home' }) => {
  const translate = useTranslate();
  return (
    <div className="tv-pagehead">
      <nav className="tv-tabs" aria-label={translate('云 FDE')}>
        {tabs.map(([name, label]) => (
          <Link
            key={name}
            ref={name === view ? keepInView : undefined}
            to={`/cloud-fde?view=${name}`}
            aria-current={name === view ? 'page' : undefined}
            data-track={`features/cloud-fde/FdeTabs.${name}`}
          >
            {label}
          </Link>
        ))}
      </nav>
    </div>
  );
};
