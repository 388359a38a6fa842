import { type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';

const base = '/app-api/vizid/app/auth';

export const signInApi = {
  passwordLogin: (mobile: string, password: string): Promise<Row> =>
    httpClient.post(`${base}/password/login`, { mobile, password }).then(recordOrEmpty),
  logout: () => httpClient.post(`${base}/logout`, {}),
};
