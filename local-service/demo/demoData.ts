import { join } from 'node:path';
import type { Machine } from '@/model/machine/machine';
import type { Session } from '@/model/session/session';
import type { SeedMessage } from '../daemon/daemon';
import type { Account } from '../state/accounts';
import type { ServiceState } from '../state/state';
import { demoExternalSessions } from './demoExternalSessions';
import { writeDemoFiles } from './demoFiles';
import { addDemoMachines } from './demoMachines';
import { addDemoRooms } from './demoRooms';
import { addDemoWorker } from './demoWorker';
import { agent, ended, tool, user } from './talk';

const EFFORTS = [
  { id: 'low', name: 'Low' },
  { id: 'medium', name: 'Medium' },
  { id: 'high', name: 'High' },
];

const PROTECTION = {
  level: 'hard',
  executableFingerprint: 'local',
  runtimeVersion: '1.0.0',
  platform: 'darwin',
};

/** More than fit side by side. */
const MANY_MODELS = ['Alder', 'Birch', 'Cedar', 'Maple'].flatMap((family) =>
  [
    ['Mini', 'Quick answers'],
    ['Base', 'For everyday work'],
    ['Max', 'For long and difficult work'],
  ].map(([size, description]) => ({
    id: `${family}-${size}`.toLowerCase(),
    name: `${family} ${size}`,
    description,
    isDefault: family === 'Alder' && size === 'Base',
  })),
);

/** What is installed on the machine of the demo account. */
export const HOME_AGENTS: Pick<Machine, 'agentList' | 'agents'> = {
  agentList: ['claude', 'codex', 'gemini', 'opencode', 'acp:scribe'],
  agents: [
    {
      type: 'claude',
      display: { name: 'Claude', version: '2.1.0' },
      authState: 'ready',
      supportsManagerMode: true,
      managedAgentProtection: PROTECTION,
      models: [
        { id: 'default', name: 'Default', isDefault: true, supportedReasoningEfforts: EFFORTS },
        { id: 'large', name: 'Large', description: 'For long and difficult work' },
        { id: 'small', name: 'Small', description: 'Quick answers' },
      ],
    },
    {
      type: 'codex',
      display: { name: 'Codex', version: '0.48.0' },
      authState: 'ready',
      managedAgentProtection: PROTECTION,
      models: [
        {
          id: 'standard',
          name: 'Standard',
          isDefault: true,
          supportedReasoningEfforts: [...EFFORTS, { id: 'xhigh', name: 'Extra high' }],
          defaultReasoningEffort: 'xhigh',
        },
      ],
    },
    { type: 'gemini', display: { name: 'Gemini', version: '0.9.1' }, authState: 'required' },
    {
      type: 'opencode',
      authState: 'ready',
      managedAgentProtection: { ...PROTECTION, level: 'partial' },
      models: MANY_MODELS,
    },
    {
      type: 'acp:scribe',
      integration: 'acp',
      display: { name: 'Scribe', version: '1.2.0' },
      authState: 'required',
      acpAuthMethods: [{ id: 'browser' }],
      acpCapabilities: {
        listSessions: true,
        loadSession: true,
        resumeSession: true,
        fileRead: true,
      },
    },
  ],
};

interface Talk {
  /** The same at every start, like those of the rooms, so that an address can name it. */
  id: string;
  title: string;
  project: string;
  minutesAgo: number;
  agentType?: string;
  extra?: Partial<Session>;
  messages: SeedMessage[];
}

const TALKS: Talk[] = [
  {
    id: 'sess_login',
    title: '登录页的表单校验',
    project: 'atlas-web',
    minutesAgo: 12,
    extra: {
      attentionCount: 1,
      lastAttentionId: 'login-done',
      userState: { sessionId: 'sess_login', userId: 'user_demo' },
    },
    messages: [
      user('登录页输入手机号时，前后有空格会提示号码错误，帮我看看。'),
      agent('我先看一下校验的代码。'),
      tool('read_file', 'cat src/login.ts', 'const PHONE = /^1\\d{10}$/;\n// …'),
      tool('run_command', 'npm test -- login', '4 passed (4)'),
      agent(
        "找到了：校验前没有去掉空格。我改成先 `trim()` 再判断：\n\n```ts\nif (!PHONE.test(phone.trim())) return '请输入 11 位手机号';\n```\n\n相关的 4 个测试都通过了。还有一处值得注意：**验证码输入框也有同样的问题**，已经一起处理。",
      ),
    ],
  },
  {
    id: 'sess_checkout',
    title: 'Flaky checkout test',
    project: 'atlas-web',
    minutesAgo: 95,
    agentType: 'codex',
    extra: { modelId: 'standard' },
    messages: [
      user('The checkout test fails about once in ten runs. Can you find out why?'),
      tool('run_command', 'npx vitest run checkout --repeat 30', '27 passed, 3 failed'),
      agent(
        'It fails when the clock passes midnight UTC during the run.\n\n1. `dayOf` is called once for the order and once for the receipt.\n2. Between the two calls the date can change.\n\nThe fix is to read the time once and pass it on:\n\n```ts\nconst now = new Date();\nconst receipt = createReceipt(order, dayOf(now));\n```\n\nI ran it 200 times since: **no failure**.',
      ),
      user('Nice catch. Please leave a short note in the readme too.'),
      agent('Done. The readme now says that dates on one page come from one moment.'),
    ],
  },
  {
    id: 'sess_signups',
    title: 'Sign-ups per week',
    project: 'atlas-web',
    minutesAgo: 60 * 26,
    messages: [
      user('Draw the sign-ups of the last five weeks as a chart.'),
      tool('write_file', 'docs/signups.svg', 'written, 0.7 KB'),
      agent(
        'Here are the numbers, and the chart is in `docs/signups.svg`.\n\n| week | sign-ups | change |\n| --- | ---: | ---: |\n| 31 | 40 | |\n| 32 | 58 | +45 % |\n| 33 | 52 | −10 % |\n| 34 | 86 | +65 % |\n| 35 | 114 | +33 % |\n\nThe jump in week 34 is the day the new landing page went live.\n\n![Sign-ups](docs/signups.png) ![Visits](docs/visits.png)',
      ),
    ],
  },
  {
    id: 'sess_booking',
    title: '同一时段重复预约',
    project: '餐厅预约',
    minutesAgo: 180,
    extra: { userState: null },
    messages: [
      user('有顾客反映，两个人同时点提交，会订到同一张桌子。'),
      agent('这是并发问题：两个请求都在对方写入之前检查了空位。我看看提交的流程。'),
      tool(
        'read_file',
        'cat pages/reserve.js',
        'export function isFree(table, slot, reservations) …',
      ),
      agent(
        '建议把"检查"和"写入"放进同一个事务，并加一个唯一约束：\n\n```sql\ncreate unique index one_per_slot\n  on reservations (table_id, slot);\n```\n\n这样第二个请求会直接失败，页面上提示：\n\n> 这个时段刚刚被订走了，请换一个时间。',
      ),
    ],
  },
  {
    id: 'sess_report',
    title: '整理本周周报',
    project: '餐厅预约',
    minutesAgo: 60 * 50,
    messages: [
      user('根据提交记录写一份周报，三条以内。'),
      tool('run_command', 'git log --since="1 week ago" --oneline', '9f2c1aa 预约确认通知\n…'),
      agent(
        '**本周周报**\n\n- 上线预约确认通知，顾客不再需要打电话询问\n- 修复重复预约的问题\n- 首页加载时间从 2.1 秒降到 0.9 秒',
      ),
    ],
  },
  {
    id: 'sess_hangzhou',
    title: 'A weekend in Hangzhou',
    project: 'notes',
    minutesAgo: 60 * 75,
    messages: [
      user('We have two days in Hangzhou and like walking. Any ideas?'),
      agent(
        'Two quiet days on foot:\n\n- **Saturday:** West Lake early, the causeway before the crowds, tea in Longjing in the afternoon.\n- **Sunday:** Nine Creeks trail, lunch in the village, the canal in the evening.\n\nI put it into `hangzhou.md`, so you can take it along.',
      ),
    ],
  },
];

/** Things to look at: conversations in three projects, four agents and four rooms. */
export async function addDemoData(
  state: ServiceState,
  account: Account,
  machineId: string,
  folder: string,
  withFiles: boolean,
): Promise<void> {
  if (withFiles) await writeDemoFiles(folder);
  const userId = account.user.id;
  for (const talk of [...TALKS].reverse()) {
    const { id, title, project, minutesAgo, agentType, extra, messages } = talk;
    const timed = ended(minutesAgo, messages);
    const createdAt = new Date(timed[0]?.ts ?? Date.now()).toISOString();
    state.addSession(
      {
        id,
        userId,
        machineId,
        workDir: withFiles ? project : '.',
        title,
        titleSource: 'agent_native',
        createdAt,
        ...(agentType && { agentType }),
        ...extra,
      },
      timed,
    );
  }
  // The same folder as "notes", as an older client would have recorded it.
  if (withFiles) state.projects.ensure(userId, machineId, '~/notes');
  addDemoWorker(state, { userId, machineId, workDir: withFiles ? 'notes' : '.' });
  addDemoRooms(state, account, machineId, join(folder, withFiles ? 'atlas-web' : '.'));
  state.signIns.addComputer('demo-computer');
  addDemoMachines(state);
  const { daemon } = state.machines.get(machineId);
  daemon.externalSessions.push(...demoExternalSessions(join(folder, withFiles ? 'notes' : '.')));
  const browser = { platform: 'web', deviceName: 'Browser', installationId: 'demo-browser' };
  const desktop = { platform: 'macos', deviceName: 'Mac Desktop', installationId: 'demo-desktop' };
  for (const device of [browser, desktop]) state.accounts.signIn(account.user.phone ?? '', device);
}
