interface OutsidePlatform {
  /** Where it is reached unless its user has an instance of their own. */
  readonly address: string;
  readonly credentialLabel: string;
  readonly resourceTypes: readonly (readonly [code: string, label: string])[];
  /** What can be called in a version that stays as it is. */
  readonly pinnable: readonly string[];
}

const coze: OutsidePlatform = {
  address: 'https://api.coze.cn',
  credentialLabel: '扣子访问凭证',
  resourceTypes: [
    ['workflow', '工作流'],
    ['chat', 'Bot'],
  ],
  pinnable: ['workflow'],
};

const dify: OutsidePlatform = {
  address: 'https://api.dify.ai/v1',
  credentialLabel: '应用 API Key',
  resourceTypes: [
    ['workflow', 'Workflow'],
    ['chatbot', 'Chatbot'],
    ['chatflow', 'Chatflow'],
  ],
  pinnable: [],
};

export const platformOf = (provider: string): OutsidePlatform => (provider === 'coze' ? coze : dify);
