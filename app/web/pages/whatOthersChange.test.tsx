import { act, cleanup, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { AgencyApplications } from '#web/features/agency/application/AgencyApplications.tsx';
import { CloudFdeDirectoryPage } from '#web/features/cloud-fde/directory/CloudFdeDirectoryPage.tsx';
import DataRightsPage from '#web/features/profile/rights/DataRightsPage.tsx';
import ImAppealsPage from '#web/features/profile/rights/ImAppealsPage.tsx';
import { TodoList } from '#web/features/profile/todos/TodoList.tsx';
import { announceNoticeArrived } from '#web/shared/navigation/unreadChanged.ts';
import { type LocalService, playedBy, storiesTimeout, withLinMu } from '#web/testLocalService.ts';

interface Change {
  readonly page: ReactElement;
  readonly at?: string;
  /** What stands there before. */
  readonly before: string | RegExp;
  readonly happens: (control: LocalService['control'], linMu: bigint) => unknown;
  readonly after: string | RegExp;
}

const application = { provinceCode: '310000', contactName: '林沐', contactPhone: '13800138000', subjectType: 'person' };

test.each<Change>([
  {
    page: <ImAppealsPage />,
    before: '近 30 天没有针对你的处置。',
    happens: ({ accountRights }, id) => accountRights.act(id, 'mute'),
    after: /^禁言/,
  },
  {
    page: <DataRightsPage />,
    before: /^下载副本/,
    happens: ({ accountRights }, id) => accountRights.expireExport(id),
    after: /^重新生成并下载副本/,
  },
  {
    page: <AgencyApplications mobile="" />,
    before: '待联系',
    happens: ({ agency }, id) => agency.move(id, 'contacted'),
    after: /已联系/,
  },
  {
    page: <TodoList />,
    before: /来自聊天/,
    happens: ({ todos }, id) => todos.add(id, { title: '给何静回电', summary: '' }),
    after: '给何静回电',
  },
  {
    page: <CloudFdeDirectoryPage />,
    at: '/cloud-fde?view=projects',
    before: '0 项',
    happens: ({ fde }, id) => fde.post(id, '门店周报', '三张表合成一份'),
    after: '门店周报',
  },
])('who looks at "$before" sees "$after" once it has happened', { timeout: storiesTimeout }, ({ page, at = '/', before, happens, after }) =>
  withLinMu(async (service) => {
    const linMu = await playedBy(service, 'linMu');
    await linMu('POST agency/application', { ...application, requestId: 'r1' });
    await linMu('POST im/data-rights/copy-requests', { requestKey: 'r2' });
    render(<MemoryRouter initialEntries={[at]}>{page}</MemoryRouter>);
    await screen.findAllByText(before);
    expect(screen.queryAllByText(after)).toEqual([]);
    happens(service.control, 10_086n);
    act(announceNoticeArrived);
    await screen.findAllByText(after);
    cleanup();
  }),
);
