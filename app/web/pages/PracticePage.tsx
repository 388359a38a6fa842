/*
 * Gives the practice overview two functions, for the wallet summary and for the number of
 * appointments, and leaves calling them to it.
 */
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import { PracticeOverview } from '#web/features/profile/practice/PracticeOverview.tsx';
import { walletApi } from '#web/features/wallet/walletApi.ts';

/**
 * Defined outside the component, so it stays the same function from render to render. The signal
 * is passed on, so the caller can abort the request.
 */
const countAppointments = (signal: AbortSignal) => capabilityAppointmentApi.getMine(signal).then(({ total }) => total);

export default function PracticePage() {
  return <PracticeOverview readWallet={walletApi.summary} countAppointments={countAppointments} />;
}
