import { expect, test, vi } from 'vitest';
import { createCore } from '#local-service/core/core.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { account } from './account/account.ts';
import { reviewRow, reviews } from './reviews.ts';

const { wangLan } = demoUsers;

test('a thing is reviewed once at a time, and its owner hears of each decision', () => {
  const { core } = createCore([wangLan], false);
  const publish = vi.spyOn(core, 'publish').mockImplementation(() => {});
  const { submit, withdraw, historyOf, control } = core.family(reviews);
  const onDecision = vi.fn(() => expect(publish).not.toHaveBeenCalled());
  const submitPackage = () => submit({ kind: 'package', id: 5n, partOf: 4n, ownerId: wangLan.id, title: '图标评审', onDecision });

  submitPackage();
  expect(submitPackage).toThrow('请勿重复提交');
  withdraw('package', 5n, '价格要改');
  expect(onDecision).not.toHaveBeenCalled();

  submitPackage();
  control.reject('package', 5n, '请写明交付的数量');
  expect(onDecision).toHaveBeenCalledOnce();
  expect(() => control.approve('package', 5n)).toThrow('没有正在进行的审核');
  expect(publish.mock.calls).toMatchObject([
    [
      wangLan.id,
      { type: 'publish.review_changed', bizType: 'service_package', capabilityId: 4n, decision: 'rejected', authoritative: false },
    ],
  ]);
  expect(core.family(account).state.noticesOf(wangLan.id)[0]).toMatchObject({
    refBizType: 'service_package',
    refBizId: 5n,
    noticeBody: '「图标评审」：请写明交付的数量',
  });

  publish.mockClear();
  submitPackage();
  control.approve('package', 5n);
  expect(historyOf('package', 5n).map(reviewRow)).toMatchObject([
    { submitNo: 3, reviewStatus: 2, reviewerName: '平台审核员' },
    { submitNo: 2, reviewStatus: 3, rejectReason: '请写明交付的数量' },
    { submitNo: 1, reviewStatus: 5, rejectReason: '价格要改', reviewerName: undefined },
  ]);
});
