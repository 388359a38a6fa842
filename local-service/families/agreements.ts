import { successAnswer } from '#local-service/core/answers.ts';
import { anyone, type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import { type Agreement, firstAgreements } from './agreementTexts.ts';

/** The platform's terms in their versions, and who has agreed to which. */
export function agreements(_core: Core) {
  const current = new Map<string, Agreement>(Object.entries(firstAgreements));
  /** Terms that somebody else asks the consent for. */
  const others = new Map<string, () => Agreement | undefined>();
  const acceptedBy = perUser(() => new Map(Object.entries(firstAgreements).map(([type, { version }]) => [type, version])));

  const endpoints: Endpoints = {
    'GET agreement/status': ({ user }) => {
      const policies = [...current].map(([type, { content: _, ...about }]) => ({
        type,
        ...about,
        needsAcceptance: acceptedBy(user.id).get(type) !== about.version,
      }));
      return { pendingTypes: policies.filter((policy) => policy.needsAcceptance).map((policy) => policy.type), policies };
    },

    'GET agreement/latest': anyone(({ query }) => {
      const type = query.text('type');
      return successAnswer({ type, ...found(current.get(type) ?? others.get(type)?.(), '协议不存在') });
    }),

    'POST agreement/accept': once('requestKey', ({ user, body }) => {
      const type = body.text('type');
      const { version } = found(current.get(type), '协议不存在');
      if (body.text('version') !== version) refuse(409, '协议版本已更新，请阅读后重新确认');
      acceptedBy(user.id).set(type, version);
    }),
  };

  return {
    endpoints,
    /** Lets everybody read the terms of another family, as they stand then. */
    offer: (type: string, termsOf: () => Agreement | undefined) => void others.set(type, termsOf),
    acceptAll(userId: bigint) {
      for (const [type, { version }] of current) acceptedBy(userId).set(type, version);
    },
    control: {
      /** A new version, to which nobody has agreed yet. */
      publish: (type: keyof typeof firstAgreements, changes: Partial<Agreement> & Pick<Agreement, 'version'>) =>
        void current.set(type, { ...firstAgreements[type], ...changes }),
    },
  };
}
