import { useController } from '#web/shared/commands/controllerFrame.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';

interface FdeButtonProps<Name extends string> {
  readonly controller: {
    getState(): { readonly busy?: Name | undefined };
    subscribe(listener: () => void): () => void;
    perform(name: Name): Promise<unknown>;
  };
  readonly name: Name;
  readonly text: string;
  readonly look?: string;
  readonly disabled?: boolean;
}

/** Sends what the draft of a controller says. While anything is sent, nothing else is. */
export function FdeButton<Name extends string>({ controller, name, text, look, disabled = false }: FdeButtonProps<Name>) {
  const { busy } = useController(controller);
  return (
    <CommandButton
      look={look}
      text={text}
      busyText="正在提交…"
      isBusy={busy === name}
      disabled={disabled || busy !== undefined}
      track={`features/cloud-fde/FdeButton.${name}`}
      onPress={() => controller.perform(name)}
    />
  );
}
