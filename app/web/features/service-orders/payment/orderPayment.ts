import { serviceOrderApi } from '#web/features/service-orders/serviceOrderApi.ts';
import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import { nativePayCodeUrl } from '#web/shared/payment/nativePayCode.ts';
import { createNativePayment } from '#web/shared/payment/nativePayment.ts';

/** The payment of a confirmed order. It ends with the order's next status, whatever that is: the page then reads the order again. */
export const createOrderPayment = ({ id, version: expectedVersion }: Pick<ServiceOrder, 'id' | 'version'>) =>
  createNativePayment<'left'>({
    async requestCode() {
      await serviceOrderApi.paymentIntent(id, { expectedVersion });
      const { isPaid, codeUrl } = await serviceOrderApi.checkout(id, { expectedVersion });
      return isPaid ? { outcome: 'left' } : { code: nativePayCodeUrl({ codeUrl }) };
    },
    readOutcome: async () => ((await serviceOrderApi.detail(id)).status === 'awaiting_payment' ? undefined : 'left'),
    keepsCode: true,
    texts: { failed: '获取付款二维码失败，请重试', withoutCode: '微信没有返回可用的付款二维码，请稍后重试' },
  });
