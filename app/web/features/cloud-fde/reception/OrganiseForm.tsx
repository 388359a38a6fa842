import { type FormEvent, useEffect, useEffectEvent } from 'react';
import { Folded } from '#web/features/cloud-fde/Folded.tsx';
import type { ChatMessage } from '#web/features/messaging/chatMessages.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { mostSources, type ReceptionController, sourcesOf, suggestProject } from './receptionController.ts';

interface OrganiseFormProps {
  readonly controller: ReceptionController;
  readonly messages: readonly ChatMessage[];
  readonly customerMessages: readonly ChatMessage[];
  readonly onSubmit: () => void;
}

const texts = [
  { name: 'goal', title: '客户目标与目前资料', rows: 4, longest: 6_000 },
  { name: 'deliverables', title: '你整理的交付清单', rows: 2, longest: 3_000 },
  { name: 'acceptance', title: '如何确认事情办成', rows: 2, longest: 3_000 },
] as const;
const track = 'features/cloud-fde/OrganiseForm';

/** The provider makes a private project of what the customer has written. */
export function OrganiseForm({ controller, messages, customerMessages, onSubmit }: OrganiseFormProps) {
  const { draft, busy, error } = useController(controller);
  const isSaving = busy !== undefined;
  const chosen = sourcesOf(draft).filter((id) => customerMessages.some((message) => message.id === id));

  const suggest = useEffectEvent(() => {
    // What was written, or may have been sent, waits until it has been saved.
    if (Object.values(controller.getState().draft).every((text) => text === '')) controller.edit(suggestProject(customerMessages));
  });
  const isTalkRead = customerMessages.length > 0;
  useEffect(() => {
    if (isTalkRead) suggest();
  }, [isTalkRead]);

  useEffect(() => controller.dropRecalled(messages));

  function toggle(id: string) {
    const others = chosen.filter((one) => one !== id);
    if (others.length < chosen.length) controller.edit({ sourceIds: others.join() });
    else if (chosen.length < mostSources) controller.edit({ sourceIds: [...chosen, id].join() });
  }
  function submit(event: FormEvent) {
    event.preventDefault();
    onSubmit();
  }

  return (
    <form onSubmit={submit}>
      <div className="tv-dialog-body">
        <Notice tone="error" text={error} />
        <Folded title={`引用的客户消息（${chosen.length}）`}>
          <div className="tv-field">
            {customerMessages.map(({ id, content }) => (
              <label key={id} className="tv-check">
                <input
                  type="checkbox"
                  checked={chosen.includes(id)}
                  disabled={isSaving}
                  data-track={`${track}.choose`}
                  onChange={() => toggle(id)}
                />
                <span>{content || '客户发送的资料'}</span>
              </label>
            ))}
          </div>
        </Folded>
        <TextField
          title="项目名称"
          required
          maxLength={100}
          value={draft.title}
          disabled={isSaving}
          track={`${track}.title`}
          onChange={(title) => controller.edit({ title })}
        />
        {texts.map(({ name, title, rows, longest }) => (
          <FormField key={name} title={title} required>
            <textarea
              className="tv-input"
              required
              rows={rows}
              maxLength={longest}
              value={draft[name]}
              disabled={isSaving}
              data-track={`${track}.${name}`}
              onChange={({ target }) => controller.edit({ [name]: target.value })}
            />
          </FormField>
        ))}
      </div>
      <footer className="tv-dialog-foot">
        {chosen.length === 0 && <p className="tv-hint">请选择至少一条客户消息</p>}
        <CommandButton
          look="is-primary"
          text="保存项目草稿并在本会话说明"
          busyText="正在保存…"
          isBusy={isSaving}
          disabled={chosen.length === 0}
          track={`${track}.submit`}
        />
      </footer>
    </form>
  );
}
