/*
 * Pins how raw service rows become cards, through the `liveCatalog` object that the markets use.
 * Most tests are tables that pair a row with the part of the card that matters, since
 * `toMatchObject` ignores fields that are not named. Tags and the main media list are compared
 * whole with `toEqual`, so an extra entry fails there.
 */
import { expect, test } from 'vitest';
import { liveCatalog } from './liveCatalog.ts';

// Covers three ways of having no data: null for the row, an empty record, and fields of a wrong
// type. All of them have to end in the fixed texts and not in an exception.
test('a row without fields still makes a whole card', () => {
  expect(liveCatalog.task(null)).toMatchObject({
    key: '',
    title: '未命名任务',
    price: '待定',
    duration: '—',
    difficulty: '—',
    kind: '公开',
    publisher: { name: '用户' },
    publishedAt: '—',
    publisherRemark: '暂无备注',
  });
  expect(liveCatalog.capability({})).toMatchObject({
    title: '能力服务',
    priceText: '价格待定',
    nature: '—',
    deliveries: '—',
    rating: null,
    notice: '服务方案完善后可预约',
    media: [],
  });
  // An object as title and an array as price are present, so no later field is tried; the readers
  // then find neither text nor number in them and the fallbacks apply.
  expect(liveCatalog.agent({ title: {}, priceFloorAmount: [] })).toMatchObject({
    title: '智能体服务',
    priceText: '价格待定',
    status: '卖家离线',
    content: '—',
    effort: '未公开',
    quoteSlaHours: null,
  });
  expect(liveCatalog.conversation({})).toMatchObject({
    title: '会话',
    initial: '会',
    unread: 0,
    kind: 'contact',
    workType: null,
    time: '',
  });
});

// A reward of 0 or an empty text still beats the budget, because only null or a missing field
// gives way; the empty text then reads as no amount. For ids it is different: taskId 0 yields to
// id 12. The long id is a text because 9007199254740993 is beyond the integers a number holds
// exactly. The level `constructor` shows that labels come from a Map, where inherited object keys
// are not found.
test.each([
  [
    { rewardAmount: 0, budgetAmount: 9 },
    { amount: 0, price: '¥0' },
  ],
  [{ budgetAmount: 1234.5 }, { amount: 1234.5, price: '¥1,234.50' }],
  [
    { rewardAmount: '', budgetAmount: 9 },
    { amount: null, price: '待定' },
  ],
  [{ rewardAmount: ' 12800 ' }, { amount: 12_800, price: '¥12,800' }],
  [{ rewardAmount: '面议' }, { amount: null, price: '待定' }],
  [{ durationText: '3 周', durationValue: 21 }, { duration: '3 周' }],
  [{ durationValue: 3, durationUnit: 'month' }, { duration: '3 个月' }],
  [{ durationValue: 14, durationUnit: 'day' }, { duration: '14 天' }],
  [{ durationValue: 0 }, { duration: '—' }],
  [{ taskId: '9007199254740993', id: 1 }, { key: '9007199254740993' }],
  [
    { taskId: 0, id: 12, title: ' 设计 ' },
    { key: '12', title: ' 设计 ' },
  ],
  [
    { difficultyLevel: 'hard', taskMode: 'private_project' },
    { difficulty: '困难', kind: '内部' },
  ],
  [{ difficultyLevel: 'constructor' }, { difficulty: 'constructor' }],
])('the task %j', (row, card) => {
  expect(liveCatalog.task(row)).toMatchObject(card);
});

// The market unit hour beats the plain unit day, and the unknown 页 is kept after a slash. A rating
// without any votes is hidden even if an average of 4.8 is sent. Numbers may come as texts, but
// `bookable` has to be a real true, and the reason is dropped once booking is possible.
test.each([
  [
    { marketMinPrice: 200, priceUnit: 'package' },
    { unit: '包', priceText: '¥200一包', billingMode: '按服务包' },
  ],
  [
    { servicePackageMinPrice: 1200, marketPriceUnit: 'hour', priceUnit: 'day' },
    { priceText: '¥1,200/小时', billingMode: '按小时' },
  ],
  [
    { referencePrice: 80, priceUnit: '页' },
    { priceText: '¥80/页', billingMode: '按次' },
  ],
  [{ referencePrice: 80 }, { unit: '', priceText: '¥80', billingMode: '按次' }],
  [
    { ratingCount: 0, ratingAvg: 4.8, natureType: 0 },
    { rating: null, nature: '人工' },
  ],
  [
    { ratingCount: '2', ratingAvg: '4.8', natureType: '2' },
    { rating: 4.8, nature: '人机结合' },
  ],
  [{ bookable: 1 }, { available: false, notice: '服务方案完善后可预约' }],
  [
    { bookable: false, bookableReason: '档期已满' },
    { available: false, notice: '档期已满' },
  ],
  [
    { bookable: true, bookableReason: '档期已满' },
    { available: true, notice: '' },
  ],
])('the capability %j', (row, card) => {
  expect(liveCatalog.capability(row)).toMatchObject(card);
});

// Both the capability and the stats carry a delivered count; the stats are spread later, so 12 is
// shown. The packages stay reachable through `raw`.
test('a capability detail reads like a market row', () => {
  const card = liveCatalog.capability({
    capability: { id: 7, capabilityName: '翻译', deliveredCount: 1 },
    publisher: { publisherName: '陈屿' },
    stats: { deliveredCount: 12 },
    servicePackages: [{ id: 1 }],
  });
  expect(card).toMatchObject({ key: '7', title: '翻译', owner: '陈屿', deliveries: '12 次', raw: { servicePackages: [{ id: 1 }] } });
});

// Flags count as on for true, 1 and the text "1". A list may mix known codes with free words:
// image_text is translated and 模型 stays. The row also shows that JSON text and comma-separated
// words are both accepted.
test.each([
  [{ executionType: 'coze', online: '1' }, { status: '扣子 · 可用' }],
  [{ executionType: 'dify', online: false }, { status: 'Dify · 暂不可用' }],
  [{ executionType: 'codex_local', online: true }, { status: '卖家在线' }],
  [{ priceFloorAmount: 1088 }, { priceText: '¥1,088 起' }],
  [{ reasoningEffort: 'xhigh' }, { effort: '极高' }],
  [{ reasoningEffort: 'turbo' }, { effort: 'turbo' }],
  [
    { contentTypes: '["image_text","模型"]', taskTypes: '翻译,校对' },
    { content: '图文 / 模型', task: '翻译 / 校对' },
  ],
  [
    { quoteSlaHours: 0, slowResponse: 1 },
    { quoteSlaHours: null, slowResponse: true },
  ],
])('the agent service %j', (row, card) => {
  expect(liveCatalog.agent(row)).toMatchObject(card);
});

// Both comma forms split, and a trailing one adds no empty tag. Broken JSON such as [a,b is split
// as plain words, bracket included. Blanks within a tag are kept. The number 0 and a single record
// give no tags.
test.each([
  ['设计,开发，测试,', ['设计', '开发', '测试']],
  ['["a",{"name":"b"},{"label":"c"},null,"",3]', ['a', 'b', 'c', '3']],
  [['a ', { name: '' }], ['a ']],
  ['[a,b', ['[a', 'b']],
  ['12', ['12']],
  [12, ['12']],
  [0, []],
  ['{"name":"a","label":"b"}', []],
])('the tags %j', (value, names) => {
  expect(liveCatalog.tags(value)).toEqual(names);
});

// The null entry is removed before numbering and takes no index, while the bare name and the `//`
// address are dropped afterwards and leave gaps. So files[4] gets index 3 and files[5] gets index
// 4. The .pdf in the first address belongs to its query and does not decide the kind.
test('media keep their place in the list of the service', () => {
  const files = [
    'https://cdn.test/a.PNG?x=1.pdf',
    { url: 'bare.png' },
    '//elsewhere.test/c.png',
    null,
    '/app-api/files/d.png',
    { fileUrl: 'http://cdn.test/b', type: 'video/mp4', name: '样片' },
  ];
  const items = [
    { index: 0, src: files[0], kind: 'image', poster: '', cover: files[0], alt: '能力案例' },
    { index: 3, src: files[4], kind: 'image', poster: '', cover: files[4], alt: '能力案例' },
    { index: 4, src: 'http://cdn.test/b', kind: 'video', poster: '', cover: '', alt: '样片' },
  ];
  expect(liveCatalog.media(files)).toEqual(items);
  expect(liveCatalog.media(JSON.stringify(files))).toEqual(items);
  // A lone address or a single record is not a list, so it gives no media, even though the same
  // value inside a list would.
  for (const odd of [null, '', 'https://cdn.test/a.png', '{"url":"https://cdn.test/a.png"}', 5]) expect(liveCatalog.media(odd)).toEqual([]);
});

// The document rule is tried first, so ext pdf beats type video, and application/octet-stream
// beats the name a.mp4. Case does not matter. The extension in a name comes before the one in the
// address, which is used for 样片 after its #t=3 is cut off.
test.each([
  [{ type: 'video', ext: 'pdf' }, 'document'],
  [{ type: 'application/octet-stream', name: 'a.mp4' }, 'document'],
  [{ kind: 'Photo' }, 'image'],
  [{ name: '样片.MOV' }, 'video'],
  [{ name: '样片', url: 'https://cdn.test/a.webm#t=3' }, 'video'],
  [{}, 'document'],
])('the file %j', (file, kind) => {
  // The default address has no extension, so it cannot decide the kind, yet it passes the address
  // filter. The spread comes last so that a case can bring its own url.
  expect(liveCatalog.media([{ url: 'https://cdn.test/file', ...file }])).toMatchObject([{ kind }]);
});

// In the second row bizType is read before type, so the text is task_group and the assistant type
// is ignored. The pair service and service_order guards the anchored match that tells the two
// bookings apart.
test.each([
  [{ type: 'group_chat', lastMessageTime: '2024-05-01T09:30:00' }, { kind: 'group', workType: null, time: '09:30' }, 'groups'],
  [{ bizType: 'task_group', type: 'assistant' }, { kind: 'group', workType: 'task', subtitle: '工作会话' }, 'work'],
  [{ type: 'service' }, { workType: 'capability_booking' }, 'work'],
  [{ type: 'service_order' }, { workType: 'agent_booking' }, 'work'],
  [{ type: 'system', canChat: false }, { kind: 'notice', readOnly: true }, 'messages'],
  [{ type: 'assistant', lastMessage: { content: '你好' } }, { virtualAssistant: true, preview: '你好' }, 'messages'],
])('the conversation %j', (row, expected, scope) => {
  const conversation = liveCatalog.conversation(row);
  expect(conversation).toMatchObject(expected);
  // Trying all four names shows that an entry belongs to one scope and no other, besides `all`.
  expect(['work', 'groups', 'messages', 'all'].filter((name) => liveCatalog.matchesScope(conversation, name))).toEqual([scope, 'all']);
});
