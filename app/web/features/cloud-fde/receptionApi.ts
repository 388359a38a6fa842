import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';

/** Opens the user's conversation with the cloud FDE, the same one for the same request id. Gives its id. */
export const openFdeReception = (requestId: string): Promise<string> =>
  httpClient
    .post('/app-api/vizid/app/fde/reception/open', { requestId })
    .then((answer) => pickText(recordOrEmpty(answer), 'conversationId'));
