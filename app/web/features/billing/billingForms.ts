import type { BillingData, BillingJob } from './billingRecords.ts';

const blankJob = {
  instruction: '',
  tier: 'standard',
  maxPoints: '1000',
  allowPurchased: false,
  /** The job that goes on with a new budget; empty for a new one. */
  parentJobId: '',
};

export const blankForms = { job: blankJob };
export const blankSettings = { autoPurchased: false, jobLimit: '1000', dailyLimit: '5000' };
export const blankMember = { memberUserId: '', dailyLimit: '5000' };

type JobForm = Readonly<typeof blankJob>;

/** What the user has typed or ticked, as it was typed. */
export type BillingForms = Readonly<typeof blankForms> & {
  /** What was written for a new job, while the form is for one that goes on. */
  readonly setAside?: JobForm | undefined;
};

/** The form takes on a job that stopped at its budget. */
export const continueJob = (forms: BillingForms, { id, instruction, tier }: BillingJob): BillingForms => ({
  ...forms,
  setAside: forms.setAside ?? forms.job,
  job: { ...forms.job, parentJobId: id, instruction, tier, maxPoints: blankForms.job.maxPoints },
});

/** The form is for a new job again, with what was written for it before. */
export const startNewJob = ({ setAside, ...forms }: BillingForms): BillingForms => ({
  ...forms,
  job: { ...(setAside?.instruction ? setAside : forms.job), parentJobId: '' },
});

/** The forms take over what the service has changed, and leave alone what the user has: the page reads again while they type. */
export function followRecords(forms: BillingForms, before: BillingData | undefined, { home, catalog }: BillingData): BillingForms {
  const [old, now] = [before?.home.settings, home.settings];
  const isOther = before?.home.selectedAccount.id !== home.selectedAccount.id;
  const ticksPurchased = now && (isOther || old?.autoPurchased !== now.autoPurchased);
  const tiers = catalog.rateCards.filter(({ isClosed }) => !isClosed).map(({ tier }) => tier);
  const { job } = forms;
  return {
    ...forms,
    job: {
      ...job,
      allowPurchased: ticksPurchased ? now.autoPurchased : job.allowPurchased,
      tier: tiers.length > 0 && !tiers.includes(job.tier) ? (tiers[0] ?? job.tier) : job.tier,
    },
  };
}

/** An empty field is a 0. */
const isWithin = (typed: string, least: number, most = Number.POSITIVE_INFINITY) => Number(typed) >= least && Number(typed) <= most;

export const highestBudget = 10_000;
export const isBudget = (typed: string): boolean => isWithin(typed, 1, highestBudget);
export const settingsFault = ({ jobLimit, dailyLimit }: typeof blankSettings): 'jobLimit' | 'dailyLimit' | undefined =>
  isBudget(jobLimit) ? (isWithin(dailyLimit, Number(jobLimit)) ? undefined : 'dailyLimit') : 'jobLimit';
export const isMember = ({ memberUserId, dailyLimit }: typeof blankMember): boolean =>
  /^\d+$/.test(memberUserId) && isWithin(dailyLimit, 0);
