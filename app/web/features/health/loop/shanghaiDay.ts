import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { formatBeijingTime } from '#web/shared/format/serviceTime.ts';

/** The day by which the service counts, whatever this computer's zone and clock say. */
export const shanghaiDayKey = () => datePrefixOf(formatBeijingTime(new Date(serviceNow())));

/** The day of a time of the service; empty when it does not begin with one. */
export const datePrefixOf = (time: string) => /^\d{4}-\d\d-\d\d/.exec(time)?.[0] ?? '';
