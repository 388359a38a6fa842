import { ButtonOutcome } from '#web/shared/ui/ButtonOutcome.tsx';
import type { CommandName } from './billingCommands.ts';
import { type BillingController, type BillingState, isSellable } from './billingController.ts';
import { billingLabel, billingTone } from './billingLabels.ts';
import type { BillingData } from './billingRecords.ts';
import type { BillingView } from './billingViews.ts';

/** The first part of the element codes. */
export const code = 'features/billing/BillingPage';

/** What each view of the page draws from. */
export interface BillingViewProps {
  readonly controller: BillingController;
  readonly state: BillingState;
  readonly data: BillingData;
  readonly showView: (view: BillingView) => void;
  readonly showAccount: (accountId: string) => void;
}

/** While the outcome of one command is open, no other begins. */
export const isLocked = ({ busy, held }: BillingState): boolean => busy || held !== undefined;
/** Whether something new may be asked for now. */
export const mayAsk = ({ data, state }: BillingViewProps): boolean => isSellable(data) && !isLocked(state) && !state.isPreviewing;
/** The same for what only a manager of the account may ask for. */
export const mayBuy = (props: BillingViewProps): boolean => mayAsk(props) && props.data.home.canManage;

/** Whose buttons stand far below the head of the page: what became of them stands beside them. */
const toldBeside: readonly unknown[] = ['saveSettings', 'setMember'] satisfies CommandName[];
export const isToldBeside = ({ of, held }: BillingState): boolean => !held && toldBeside.includes(of);

/** What became of the last command, for the button that it was pressed on. */
export const CommandResult = ({ state, name }: { readonly state: BillingState; readonly name: CommandName }) => {
  const { of, error, notice } = state;
  const text = error || notice;
  return <ButtonOutcome outcome={of === name && isToldBeside(state) && text ? { of, text, isError: error !== '' } : undefined} />;
};

export const StatusTag = ({ status }: { readonly status: string }) => (
  <span className={`tv-tag ${billingTone(status)}`}>{billingLabel(status)}</span>
);

/** The look of a button in the row of a table. */
export const inRow = 'is-link is-small';
