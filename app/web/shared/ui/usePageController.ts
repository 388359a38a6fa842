import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import { useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';

interface ControllerState extends SeenRecord<unknown> {
  readonly busy?: unknown;
  /** The command whose outcome is unknown. Pages with several buttons have the ids of such commands in `unconfirmed`. */
  readonly held?: unknown;
  readonly unconfirmed?: Readonly<Record<string, string>>;
}

interface Controller {
  getState(): ControllerState;
  subscribe(listener: () => void): () => void;
  refresh(): Promise<unknown>;
}

/**
 * The controller of a page. It is read when the page opens, when the query in its address changes, and again and again for what the other
 * side has done. The route mounts the page afresh for each task and each account. A command that is on its way when the page is left goes
 * on to its end.
 */
export function usePageController<Opened extends Controller>(create: () => Opened): Opened {
  const [controller] = useState(create);
  const { data, readError } = useController(controller);
  const { search } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a notice leads to the same page with another query when something is new.
  useEffect(() => void controller.refresh(), [controller, search]);
  useOnceOnline(readError !== '', () => void controller.refresh());
  // Not while the outcome of a command is unknown: that is looked for when the user asks for it.
  useAutoRefresh(controller.refresh, () => mayRefresh(controller.getState()), pickText(recordOrEmpty(data), 'conversationId'));
  return controller;
}

const mayRefresh = ({ busy, held, unconfirmed = {} }: ControllerState) => !busy && !held && Object.keys(unconfirmed).length === 0;
