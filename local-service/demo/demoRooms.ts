import { readFileSync } from 'node:fs';
import type { AuthUser } from '@/model/account/authUser';
import type { RoomMessageAttachment } from '@/model/room/room';
import type { Account } from '../state/accounts';
import { type FileDescription, storeFile } from '../state/roomFiles';
import type { ServiceState } from '../state/state';
import type { StoredMember, StoredRoom } from '../state/storedRoom';
import { barChartPng } from './barChartPng';
import { addDemoAgents } from './demoAgents';
import { addDemoSchedules } from './demoSchedules';
import type { Say } from './say';
import { agent, tool, user, withTimes } from './talk';
import { textPdf } from './textPdf';

const ago = (minutes: number) => ({
  createdAt: new Date(Date.now() - minutes * 60_000).toISOString(),
});

export function addDemoRooms(
  state: ServiceState,
  account: Account,
  place: { machineId: string; workDir: string },
  say: Say,
): void {
  const { accounts, agents, rooms, roomBindings } = state;
  const { user: me } = account;
  const nuo = accounts.add('+8613900000001', { name: say('陈诺', 'Noah Chen') }).user;
  const maya = accounts.add('+8613900000002', { name: 'Maya Lindqvist' }).user;
  const yian = accounts.add('+8613900000003', { name: say('周以安', 'Ian Zhou') }).user;

  addDemoAgents(state, me.id, place, say);
  addLaunchRoom(state, me, [nuo, maya, yian], say);

  const product = rooms.create(me, {
    id: 'room_product',
    name: say('产品讨论', 'Product'),
    description: say('每天的进展和决定', 'What is going on, and what we decide'),
  });
  const inProduct = [rooms.addPerson(product, nuo), rooms.addPerson(product, yian)];
  const helper = agents.get(me.id, 'agent_helper');
  const session = agents.assign(me.id, helper.id, 'demo', 'sess_helper');
  state.fillSession(
    session.id,
    withTimes(58, [
      user(
        say(
          '把登录页的文案换成新版，改完在群里说一声。',
          'Put the new texts into the login page, and tell the group when it is done.',
        ),
      ),
      tool('read_file', 'cat src/login.ts', 'const PHONE = /^1\\d{10}$/;\n// …'),
      agent(
        say(
          '换好了，共 3 处，都在 `src/login.ts` 里。我在“产品讨论”里也说了。',
          'Done, in 3 places, all in `src/login.ts`. I told the group as well.',
        ),
      ),
    ]),
  );
  addDemoSchedules(state, session.id, say);
  roomBindings.bind(me.id, helper, { roomId: product.id, kivoSessionId: session.id });
  backdate(product, 70);
  const [first = inProduct[0], second = first] = inProduct;
  const bot = product.members.find(({ agentIdentityId }) => agentIdentityId === helper.id);
  if (first && second && bot) {
    rooms.post(
      product,
      first,
      say('新的登录页今天可以上线吗？', 'Can the new login page go out today?'),
      ago(64),
    );
    rooms.post(
      product,
      second,
      say('测试都过了，就差文案确认。', 'All tests pass. Only the texts are missing.'),
      ago(61),
    );
    rooms.post(
      product,
      bot,
      say(
        '登录页的文案换好了，共 3 处改动。',
        'The new texts are in: 3 changes on the login page.',
      ),
      ago(58),
    );
    rooms.post(product, first, say('好，下午三点发布。', 'Good. We release at three.'), ago(40));
    rooms.markRead(me.id, product, product.lastSequence);
  }

  const hike = rooms.create(maya, { id: 'room_hike', name: 'Sunday hike' });
  rooms.addPerson(hike, me);
  const [guide] = hike.members;
  if (guide) {
    rooms.post(hike, guide, 'Nine Creeks this time? The train leaves at 8:10.', ago(25));
    rooms.post(hike, guide, 'Bring water, there is no shop on the way.', ago(24));
  }

  const review = rooms.create(me, {
    id: 'room_review',
    name: say('发布评审', 'Release review'),
    joinPolicy: 'approval',
  });
  rooms.admit(review, nuo);
  backdate(review, 200);
  const [owner, reviewer] = review.members;
  if (owner && reviewer) {
    rooms.post(
      review,
      owner,
      say(
        '周三上午评审 2.0 的发布材料，有问题先写在这里。',
        'We go through the material for 2.0 on Wednesday morning. Questions are welcome here.',
      ),
      ago(190),
    );
    rooms.post(
      review,
      reviewer,
      say(
        '商店截图还差两张，今天补上。',
        'Two of the store pictures are missing. I will add them today.',
      ),
      ago(185),
    );
    rooms.markRead(me.id, review, review.lastSequence);
  }
  rooms.requestToJoin(review, { id: maya.id, name: maya.name }, 'I look after the English texts.');
}

/** Makes all messages of the room this many minutes old. */
function backdate(room: StoredRoom, minutes: number): void {
  for (const message of room.messages) Object.assign(message, ago(minutes));
}

const chatterIn = (say: Say) => [
  say('早，今天先过一遍发布清单。', 'Good morning. Let us go through the checklist first.'),
  say('支付回调在测试环境已经通了。', 'Payments work on the test system.'),
  say('英文版的引导文案准备好了。', 'The texts for the first steps are ready.'),
  say('收到，我下午看。', 'Thanks, I will look at it this afternoon.'),
  say(
    '首页的图再压缩一下，现在有 1.2 MB，弱网下要等好几秒才出来。',
    'The picture on the first page has 1.2 MB. On a slow network it takes seconds to show.',
  ),
  '👍',
  say('例会能改到 15:30 吗？之前我有个电话。', 'Can we meet at 15:30? I have a call before it.'),
  say('可以。', 'Sure.'),
  say(
    '埋点的名字我按上周定的规则改完了，文档也同步了。',
    'The events have the names that we agreed on last week, also in the documents.',
  ),
  say(
    'Android 上键盘会挡住提交按钮，我提了一个修复。',
    'On Android the keyboard covers the button. I have sent a fix.',
  ),
  say('已合并，谢谢！', 'Merged, thanks!'),
];

/** A room with a long history, files of all kinds, and two agents of the demo account. */
function addLaunchRoom(state: ServiceState, me: AuthUser, others: AuthUser[], say: Say): void {
  const chatter = chatterIn(say);
  const { agents, rooms, roomBindings } = state;
  const room = rooms.create(me, { id: 'room_launch', name: say('2.0 发布', 'Release 2.0') });
  for (const person of others) rooms.admit(room, person);
  const talks = {
    agent_writer: [
      user(
        say(
          '把这周的提交整理成更新说明，三条以内。',
          'Turn the commits of this week into release notes, three points at most.',
        ),
      ),
      tool(
        'run_command',
        'git log --since="1 week ago" --oneline',
        say('9f2c1aa 全新的登录页\n…', '9f2c1aa A new login page\n…'),
      ),
      agent(
        say(
          '1. 全新的登录页\n2. 首页加载快了一倍\n3. 修复重复预约的问题',
          '1. A new login page\n2. The first page loads twice as fast\n3. No table is booked twice',
        ),
      ),
    ],
    agent_reader: [
      user(
        say(
          '上次发布，商店审核用了多久？',
          'How long did the store review of the last release take?',
        ),
      ),
      agent(say('按当时的记录，用了两天。', 'Two days, by the notes of that week.')),
    ],
  };
  for (const [id, talk] of Object.entries(talks)) {
    const kivoSessionId = id.replace('agent', 'sess_launch');
    agents.assign(me.id, id, kivoSessionId, kivoSessionId);
    state.fillSession(kivoSessionId, withTimes(140, talk));
    roomBindings.bind(me.id, agents.get(me.id, id), { roomId: room.id, kivoSessionId });
  }
  backdate(room, 60 * 72);

  const member = (index: number) => room.members[index] as StoredMember;
  for (let n = 0; n < 288; n += 1) {
    // Eight messages, one a minute, and then a pause of more than an hour. The four people write in an
    // irregular order.
    const minutesAgo = 60 * 70 - Math.floor(n / 8) * 108 - (n % 8);
    const text = chatter[n % chatter.length] ?? '';
    rooms.write(room, member(((n * 7) >> 1) % 4), text, ago(minutesAgo));
  }

  const file = (description: FileDescription, bytes: Buffer) =>
    storeFile(rooms, room.id, description, bytes);
  const chart = (name: string, ...drawing: Parameters<typeof barChartPng>) =>
    file({ name, mediaKind: 'image', mimeType: 'image/png' }, barChartPng(...drawing));
  const signups = chart('signups.png', [40, 58, 52, 86, 114], [37, 99, 235]);
  const visits = chart('visits.png', [90, 72, 104, 96, 120], [16, 185, 129]);
  const video = file(
    { name: say('启动动画.webm', 'opening.webm'), mediaKind: 'file', mimeType: 'video/webm' },
    readFileSync(new URL('./demoVideo.webm', import.meta.url)),
  );
  const checklist = file(
    { name: say('发布清单.pdf', 'checklist.pdf'), mediaKind: 'file', mimeType: 'application/pdf' },
    textPdf(
      say(
        '2.0 发布清单\n1. 商店截图\n2. 更新说明\n3. 灰度 10 %',
        'Release 2.0\n1. Store pictures\n2. Release notes\n3. 10 % of all phones first',
      ).split('\n'),
    ),
  );
  const latest: [author: number, text: string, ...RoomMessageAttachment[]][] = [
    [1, say('内测这五周的数据：', 'The numbers of these five weeks of testing:'), signups, visits],
    [2, 'That last week looks great.'],
    [3, say('新的启动动画，大家看看。', 'The new opening. What do you think?'), video],
    [1, '', checklist],
    [
      0,
      say(
        '@发布助手 把这周的提交整理成更新说明。',
        '@Release writer Turn the commits of this week into release notes.',
      ),
    ],
    [
      4,
      say(
        '2.0 更新说明\n1. 全新的登录页\n2. 首页加载快了一倍\n3. 修复重复预约的问题',
        'What is new in 2.0\n1. A new login page\n2. The first page loads twice as fast\n3. No table is booked twice',
      ),
    ],
    [3, say('没问题，就用这一版。', 'Very good. Let us take this one.')],
  ];
  for (const [index, [author, text, ...attachments]] of latest.entries()) {
    rooms.write(room, member(author), text, { attachments, ...ago(150 - index * 2) });
  }
  rooms.markRead(me.id, room, room.lastSequence);
}
