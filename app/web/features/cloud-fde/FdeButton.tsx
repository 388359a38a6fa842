import { useController } from '#web/shared/commands/controllerFrame.ts';

interface FdeButtonProps<Name extends string> {
  readonly desk: {
    getState(): { readonly busy?: Name | undefined };
    subscribe(listener: () => void): () => void;
    perform(name: Name): Promise<unknown>;
  };
  readonly name: Name;
  readonly text: string;
  readonly look?: string;
  readonly disabled?: boolean;
}

/** Sends what the draft of a desk says. While anything is sent, nothing else is. */
export function FdeButton<Name extends string>({ desk, name, text, look = '', disabled = false }: FdeButtonProps<Name>) {
  const { busy } = useController(desk);
  const isRunning = busy === name;
  return (
    <button
      className={`tv-button ${look}`}
      type="button"
      aria-busy={isRunning}
      disabled={disabled || busy !== undefined}
      data-track={`features/cloud-fde/FdeButton.${name}`}
      onClick={() => void desk.perform(name)}
    >
      {isRunning && <span className="tv-spinner" aria-hidden />}
      {isRunning ? '正在提交…' : text}
    </button>
  );
}
