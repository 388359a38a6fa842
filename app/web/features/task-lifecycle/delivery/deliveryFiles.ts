import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { createOperations } from '#web/shared/commands/runOperation.ts';
import { shownFileName } from '#web/shared/files/attachments.ts';
import { uploadErrorText } from '#web/shared/files/attachmentUpload.ts';
import { unsentFilesText } from '#web/shared/files/unsentFilesText.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { type DeliveryMaterial, deliveryMaterialsApi, materialKey, mostFiles, normaliseMaterials } from './deliveryMaterials.ts';
import type { NodeDeliveryController } from './nodeDeliveryController.ts';
import { adoptAgentRun } from './nodeDeliveryDraft.ts';

interface FilesState {
  readonly busy: boolean;
  readonly error: string;
  /** What the owner may choose from, once they have asked for it. */
  readonly offered?: readonly DeliveryMaterial[];
}

export type DeliveryFiles = ReturnType<typeof createDeliveryFiles>;

/** Collects the files of a delivery. They are part of its draft, each as soon as it is there. */
export function createDeliveryFiles(nodeId: BusinessId, controller: NodeDeliveryController) {
  const frame = createControllerFrame<FilesState>({ initial: { busy: false, error: '' } });
  const { set } = frame;
  const perform = createOperations(frame.run, { setRunning: (busy) => set({ busy }), setError: (error) => set({ error }) });
  const chosen = () => controller.getState().draft?.files ?? [];
  const failed = '材料处理失败';

  return {
    getState: frame.getState,
    subscribe: frame.subscribe,
    list: () =>
      perform(async (signal, alive) => {
        const offered = await deliveryMaterialsApi.list(nodeId, signal);
        if (alive()) set({ offered });
      }, failed),
    upload: (files: readonly File[]) =>
      perform(async (signal, alive) => {
        if (chosen().length + files.length > mostFiles) throw new Error('最多选择20份文件');
        const refusals: string[] = [];
        for (const [at, file] of files.entries()) {
          const outcome = await deliveryMaterialsApi.upload(file, signal).catch((failure: unknown) => failureText(failure, failed));
          // A user who signs in again finds the draft as it was. Unless they are told, they would deliver too few files.
          if (!alive()) return set({ error: [...refusals, unsentFilesText(uploadErrorText(401), files.slice(at))].join('；') });
          if (typeof outcome === 'string') refusals.push(`${shownFileName(file.name)}：${outcome}`);
          else controller.edit({ files: normaliseMaterials([...chosen(), outcome]) });
        }
        if (refusals.length > 0) throw new Error(refusals.join('；'));
      }, failed),
    toggle(material: DeliveryMaterial) {
      const others = chosen().filter((one) => materialKey(one) !== materialKey(material));
      const files = others.length < chosen().length ? others : [...others, material].slice(0, mostFiles);
      controller.edit({ files });
    },
    /** The result of a run takes the place of what was written; its files join those that were chosen. */
    adopt(runId: BusinessId | '') {
      const { data, draft } = controller.getState();
      if (!data || !draft) return;
      try {
        controller.edit(adoptAgentRun(draft, data, runId));
        set({ error: '' });
      } catch (failure) {
        set({ error: failure instanceof Error ? failure.message : failed });
      }
    },
  };
}
