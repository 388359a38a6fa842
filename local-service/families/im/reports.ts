import { timeText } from '#local-service/core/clock.ts';
import { type Endpoints, once } from '#local-service/core/family.ts';
import { refuse } from '#local-service/core/refusal.ts';
import type { Chat } from './chat.ts';

interface Report {
  readonly id: bigint;
  readonly reporterId: bigint;
  readonly reportNo: string;
  readonly targetType: string;
  readonly targetId: bigint;
  readonly conversationId: bigint | null;
  readonly reasonCode: string;
  readonly description: string;
  readonly createTime: string;
  reportStatus: string;
}

/** Reports of users, messages and groups, which the platform works through. */
export function reports({ clock, newId, inDemo }: Chat): Endpoints {
  const all: Report[] = [];

  return {
    'GET im/reports': ({ user }) => ({ list: all.filter(({ reporterId }) => reporterId === user.id) }),
    'POST im/report': once('requestKey', ({ user, body }) => {
      const id = newId();
      const report: Report = {
        id,
        reporterId: user.id,
        reportNo: `JB${id}`,
        targetType: body.text('targetType'),
        targetId: body.id('targetId'),
        conversationId: body.id('conversationId', null),
        reasonCode: body.text('reasonCode'),
        description: body.text('description'),
        createTime: timeText(clock.now()),
        reportStatus: 'submitted',
      };
      if (report.targetId === user.id) refuse(400, '不能举报自己');
      all.unshift(report);
      inDemo(20_000, () => Object.assign(report, { reportStatus: 'processing' }));
      inDemo(90_000, () => Object.assign(report, { reportStatus: 'resolved' }));
      return { id, reportNo: report.reportNo };
    }),
  };
}
