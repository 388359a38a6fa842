import { ChevronRight } from 'lucide-react';
import { Fragment, useEffect, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { createDraftSession, type DraftSession } from '#web/features/task-publish/entry/draftSession.ts';
import { createPublishPage, type PublishPage, type PublishView } from '#web/features/task-publish/entry/publishPage.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { MaterialsStep } from './MaterialsStep.tsx';
import { NodeForm, PlanStep, TaskPublishChat } from './panels.tsx';
import { queryWithout, viewAddress } from './publishRoutes.ts';
import { RegularStep } from './RegularStep.tsx';
import { ReviewStep } from './ReviewStep.tsx';

type StepView = Exclude<PublishView, 'edit'>;

const modes = { 'AI 发布任务': 'chat', 常规发布: 'regular' } as const;
const steps = { regular: '任务信息', materials: '任务材料', plan: '任务方案', review: '发布审核' } as const;

/** One view of the task. It is mounted afresh for each view, query and account, and begins with what is stored on this computer. */
export function PublishBody({ view }: { readonly view: StepView }) {
  const { search } = useLocation();
  const navigate = useNavigate();
  const [page] = useState(() => createPublishPage(view));
  const { status, errors } = useController(page);
  const goToView = (next: PublishView, suffix?: string) => navigate(viewAddress(next, search, suffix));
  const step = { page, goToView };

  return (
    <div className="tv-stack">
      {(view === 'materials' || view === 'node' || view === 'review') && (
        <PageBack
          to={view === 'materials' ? `/tasks/publish${queryWithout(search, 'node', 'resumeTaskId')}` : viewAddress('plan', search)}
        />
      )}
      {(view === 'regular' || view === 'chat') && <ModeTabs page={page} mode={view} />}
      {view !== 'chat' && view !== 'node' && view !== 'plan' && <StepBar view={view} goToView={goToView} />}
      <Notice tone="info" text={status} />
      <PageErrors errors={errors} />
      {view === 'materials' && <MaterialsStep {...step} />}
      {view === 'node' && <NodeForm {...step} nodeId={new URLSearchParams(search).get('node') ?? ''} />}
      {view === 'review' && <ReviewStep {...step} />}
      {view === 'regular' && <WithSession page={page} show={(session) => <RegularStep {...step} session={session} />} />}
      {view === 'plan' && <WithSession page={page} show={(session) => <PlanStep {...step} session={session} />} />}
      {view === 'chat' && <WithSession page={page} show={(session) => <TaskPublishChat {...step} session={session} />} />}
    </div>
  );
}

/** The views that work with the account's session settle first which one it is. */
function WithSession({ page, show }: { readonly page: PublishPage; readonly show: (session: DraftSession) => React.ReactNode }) {
  const { search } = useLocation();
  const [session] = useState(() => createDraftSession(page, new URLSearchParams(search).get('resumeTaskId') ?? ''));
  useEffect(() => {
    void session.read();
    return session.stop;
  }, [session]);
  return show(session);
}

function ModeTabs({ page, mode }: { readonly page: PublishPage; readonly mode: 'regular' | 'chat' }) {
  const { search } = useLocation();
  const navigate = useNavigate();
  const labels = Object.keys(modes) as (keyof typeof modes)[];
  const choose = (label: string) => {
    const chosen = labels.find((known) => known === label);
    const next = chosen && modes[chosen];
    if (!next || next === mode || !page.saveLocalDraft({ ...page.getState().draft, publishMethod: next })) return;
    navigate(viewAddress(next, search), { state: { taskPublishModeSwitch: true } });
  };
  return (
    <div className="tv-pagehead">
      <CatalogTabs
        items={labels}
        value={labels.find((label) => modes[label] === mode) ?? ''}
        onChange={choose}
        label="发布方式"
        track="pages/TaskPublishPages.persist"
      />
    </div>
  );
}

function StepBar({ view, goToView }: { readonly view: keyof typeof steps; readonly goToView: (view: PublishView) => void }) {
  const translate = useTranslate();
  return (
    <nav className="tv-stepnav" aria-label={translate('任务发布步骤')}>
      {Object.entries(steps).map(([step, label], at) => (
        <Fragment key={step}>
          {at > 0 && <ChevronRight className="tv-icon" aria-hidden />}
          <button
            type="button"
            aria-current={step === view ? 'step' : undefined}
            data-track="pages/TaskPublishPages.go"
            onClick={() => goToView(step as keyof typeof steps)}
          >
            <b>{at + 1}</b>
            {translate(label)}
          </button>
        </Fragment>
      ))}
    </nav>
  );
}

function PageErrors({ errors }: { readonly errors: readonly string[] }) {
  const translate = useTranslate();
  if (errors.length === 0) return null;
  return (
    <div className="tv-notice is-error" role="alert">
      <div>
        <strong>{translate('请检查以下内容')}</strong>
        <ul>
          {errors.map((text) => (
            <li key={text}>{translate(text)}</li>
          ))}
        </ul>
      </div>
    </div>
  );
}
