import { useState } from 'react';
import { createRequestKeys, payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { newClientOperationId } from './imApi.ts';

/**
 * Names the operations of a dialog for as long as it is open. Who tries the same again after a lost answer does it
 * under the same id, so that it takes effect once.
 */
export function useOperationIds(prefix: string): (payload: unknown) => string {
  const [ids] = useState(() => createRequestKeys(() => newClientOperationId(prefix)));
  return (payload) => ids.keyFor(payloadSignature(payload));
}
