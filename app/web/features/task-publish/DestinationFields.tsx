import { SelectField } from '#web/shared/ui/SelectField.tsx';
import type { TaskPublishDraft } from './taskDraft.ts';

interface DestinationFieldsProps {
  readonly draft: TaskPublishDraft;
  readonly edit: (changes: Partial<TaskPublishDraft>) => void;
  readonly disabled?: boolean;
  /** Begins their accessible names, where the titles alone would not tell them from others. */
  readonly prefix?: string;
  readonly tracks: readonly [mode: string, visibility: string];
}

/** Where the task is published, and who will see it. */
export function DestinationFields({ draft, edit, disabled = false, prefix = '', tracks }: DestinationFieldsProps) {
  const isInternal = draft.taskMode === 'private_project';
  return (
    <>
      <SelectField
        title="发布去向"
        name={`${prefix}发布去向`}
        value={draft.taskMode}
        disabled={disabled}
        options={[
          ['market', '市场任务'],
          ['private_project', '内部项目'],
        ]}
        track={tracks[0]}
        onChange={(mode) =>
          edit(mode === 'private_project' ? { taskMode: 'private_project', publishVisibility: 'private' } : { taskMode: 'market' })
        }
      />
      <SelectField
        title="可见范围"
        name={`${prefix}可见范围`}
        value={isInternal ? 'private' : draft.publishVisibility}
        disabled={disabled || isInternal}
        options={
          isInternal
            ? [['private', '仅受邀成员']]
            : [
                ['market', '公开'],
                ['private', '受邀成员'],
              ]
        }
        track={tracks[1]}
        onChange={(visibility) => edit({ publishVisibility: visibility === 'private' ? 'private' : 'market' })}
      />
    </>
  );
}
