import { openService, type Service, type ServiceOptions } from '#local-service/core/service.ts';
import { demoPeople, demoUsers } from './demoUsers.ts';
import * as families from './families/index.ts';

export type LocalService = Service<typeof families>;

/** The platform's service in small, with all its families and the demo accounts. */
export const openLocalService = (options?: ServiceOptions): Promise<LocalService> =>
  openService([...Object.values(demoUsers), ...Object.values(demoPeople)], families, options);
