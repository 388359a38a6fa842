const claimants = new Set<object>();
const listeners = new Set<() => void>();

/** Lets one gate of the window show itself: the one that has waited longest. */
export const agreementGateOwner = {
  current: (): object | undefined => claimants.values().next().value,

  subscribe(listener: () => void): () => void {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },

  /** Returns the release. */
  acquire(token: object): () => void {
    change(() => claimants.add(token));
    return () => change(() => claimants.delete(token));
  },
};

function change(claim: () => void): void {
  const owner = agreementGateOwner.current();
  claim();
  if (agreementGateOwner.current() === owner) return;
  for (const listener of listeners) listener();
}
