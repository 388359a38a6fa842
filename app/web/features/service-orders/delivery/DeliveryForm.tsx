import { PanelFoot } from '#web/features/service-orders/OrderPanel.tsx';
import type { ServiceExecution } from '#web/features/service-orders/serviceOrderRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { CheckField, withChoice } from '#web/shared/ui/CheckField.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { type DeliveredOrder, longestSummary, mostArtifacts, type OrderDeliveryController } from './orderDeliveryController.ts';

const track = 'features/catalog/ServiceOrderDeliveryPanel';

interface DeliveryFormProps {
  readonly controller: OrderDeliveryController;
  readonly data: DeliveredOrder;
  /** The run whose work is delivered. */
  readonly run: ServiceExecution;
}

/** The seller chooses what of a run goes to the buyer, and says what it is. */
export function DeliveryForm({ controller, data, run }: DeliveryFormProps) {
  const { draft, busy, moved } = useController(controller);
  const isLocked = busy !== undefined;
  // Others may be left of an earlier run.
  const chosen = draft.artifactIds.filter((id) => data.artifacts.some(({ attachmentId }) => attachmentId === id));
  return (
    <>
      <fieldset className="tv-field" disabled={isLocked || moved !== undefined}>
        <legend className="tv-label">{`选择第 ${run.attempt} 次执行产物`}</legend>
        {data.artifacts.length === 0 && <p className="tv-muted">本次执行暂无可交付文件。</p>}
        {data.artifacts.map(({ attachmentId, name }) => {
          const isChosen = chosen.includes(attachmentId);
          return (
            <CheckField
              key={attachmentId}
              label={name}
              checked={isChosen}
              disabled={!isChosen && chosen.length >= mostArtifacts}
              track={`${track}.artifact`}
              onChange={(isOn) => controller.edit({ artifactIds: withChoice(chosen, attachmentId, isOn) })}
            />
          );
        })}
      </fieldset>
      <TextArea
        label="交付说明"
        required
        rows={4}
        longest={longestSummary}
        placeholder="说明本版成果、验证方式和已知限制"
        disabled={isLocked}
        value={draft.summary}
        track={`${track}.summary`}
        onChange={(summary) => controller.edit({ summary })}
      />
      <PanelFoot controller={controller} name="submit" text="提交正式交付" look="is-primary" track={track} />
    </>
  );
}
