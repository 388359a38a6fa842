import { StepList } from '#web/shared/ui/StepList.tsx';

const steps = [
  { id: 'queued', label: '已入队列' },
  { id: 'planning', label: '生成方案' },
  { id: 'decomposing', label: '拆分节点与预检简报' },
  { id: 'completed', label: '进入人工审核' },
] as const;

type StepState = 'pending' | 'active' | 'done' | 'failed';

/** The steps of the work that goes on without the user. A failure shows where the plan is made; a cancelled work shows none. */
export function publishProgressSteps(state: string): readonly { readonly id: string; readonly label: string; readonly state: StepState }[] {
  const isFailed = state === 'failed';
  const position = steps.findIndex(({ id }) => id === (isFailed ? 'planning' : state));
  const stateAt = (at: number): StepState => {
    if (at < position || state === 'completed') return 'done';
    if (at > position) return 'pending';
    return isFailed ? 'failed' : 'active';
  };
  return steps.map((step, at) => ({ ...step, state: stateAt(at) }));
}

const looks = { pending: 'upcoming', active: 'active', done: 'complete', failed: 'terminated' } as const;

export const AiPublishProgressCard = ({ state }: { readonly state: string }) => (
  <StepList
    label="后台智能生成进度"
    steps={publishProgressSteps(state).map(({ id, label, state }) => ({ key: id, label, status: looks[state] }))}
  />
);
