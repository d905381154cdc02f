/*
 * Builds the demo's conversations as plain data, with their texts in the language that `say`
 * picks. `say` runs while the list is built, so another language needs another call. Each call
 * makes a new list: the ids of the sessions are constants, but `tool` gives each of its messages a
 * random id, so two lists differ there. The messages carry no `ts`, and a talk knows only its age
 * in minutes; `withTimes` can turn such an age and the messages into timestamps. Nothing is stored
 * here, which is left to the caller.
 */
import type { Session } from '@/model/session/session';
import type { SeedMessage } from '../daemon/daemon';
import type { Say } from './say';
import { agent, tool, user } from './talk';

/**
 * One session before it is stored. The optional fields are simply absent from most talks and no
 * default is filled in here, so code that reads a talk has to cope with `undefined`.
 */
interface Talk {
  /** Fixed, so that the address of a session stays the same when the demo is restarted. */
  id: string;
  /**
   * Already in one language when the talk is built; the other text is not kept.
   */
  title: string;
  /**
   * Talks of one project need exactly the same text here, and have to stand next to each other to
   * keep the list sorted.
   */
  project: string;
  /**
   * The age of the talk's end, as `withTimes` expects it. With 12 and the five messages of the
   * login talk, the last message is 12 minutes old and the first is 96 seconds older, four steps
   * of 24 seconds. Within a project the numbers must grow down the list, as 12, 95 and 1560 do for
   * `atlas-web`.
   */
  minutesAgo: number;
  /**
   * Set only for the checkout talk. The `modelId` in its `extra` is the id of a model that
   * `HOME_AGENTS` lists under the same agent type, so the two should change together.
   */
  agentType?: string;
  /**
   * Session fields that only some talks need. A null differs from a missing key: an object spread
   * copies `userState: null` over an earlier value, but leaves that value alone when the key is
   * absent.
   */
  extra?: Partial<Session>;
  /**
   * Oldest first. `withTimes` derives each time from the position in this array, so moving a
   * message also moves it in time.
   */
  messages: SeedMessage[];
}

/**
 * Unlike the other project names, this one depends on the language. Both booking talks take it
 * from here, and other code that means the same project has to call this with the same `say`, or
 * the names will not match.
 */
export const bookingProject = (say: Say) => say('餐厅预约', 'table-booking');

/** Sorted by project. In each project, the newest session comes first. */
export const demoTalks = (say: Say): Talk[] => [
  {
    id: 'sess_login',
    title: say('登录页的表单校验', 'Phone numbers with blanks'),
    project: 'atlas-web',
    minutesAgo: 12,
    extra: {
      attentionCount: 1,
      lastAttentionId: 'login-done',
      userState: { sessionId: 'sess_login', userId: 'user_demo' },
    },
    messages: [
      user(
        say(
          '登录页输入手机号时，前后有空格会提示号码错误，帮我看看。',
          'The login page refuses a phone number with a blank before or after it. Can you look?',
        ),
      ),
      agent(say('我先看一下校验的代码。', 'I will look at the checks first.')),
      tool('read_file', 'cat src/login.ts', 'const PHONE = /^1\\d{10}$/;\n// …'),
      tool('run_command', 'npm test -- login', '4 passed (4)'),
      agent(
        say(
          "找到了：校验前没有去掉空格。我改成先 `trim()` 再判断：\n\n```ts\nif (!PHONE.test(phone.trim())) return '请输入 11 位手机号';\n```\n\n相关的 4 个测试都通过了。还有一处值得注意：**验证码输入框也有同样的问题**，已经一起处理。",
          "Found it: the blanks were never taken off. Now `trim()` comes before the check:\n\n```ts\nif (!PHONE.test(phone.trim())) return 'Enter 11 digits';\n```\n\nThe 4 tests around it pass. One more thing: **the field for the code had the same fault**, so I mended both.",
        ),
      ),
    ],
  },
  {
    id: 'sess_checkout',
    title: say('偶尔失败的结账测试', 'Flaky checkout test'),
    project: 'atlas-web',
    minutesAgo: 95,
    agentType: 'codex',
    extra: { modelId: 'standard' },
    messages: [
      user(
        say(
          '结账的测试大概每十次失败一次，能查出原因吗？',
          'The checkout test fails about once in ten runs. Can you find out why?',
        ),
      ),
      tool('run_command', 'npx vitest run checkout --repeat 30', '27 passed, 3 failed'),
      agent(
        say(
          '测试运行时如果正好跨过零点，就会失败。\n\n1. `dayOf` 在订单和收据里各调用了一次。\n2. 两次调用之间，日期可能已经变了。\n\n解决办法是只读一次时间，再传下去：\n\n```ts\nconst now = new Date();\nconst receipt = createReceipt(order, dayOf(now));\n```\n\n之后我跑了 200 次，**没有再失败**。',
          'It fails when the clock passes midnight during the run.\n\n1. `dayOf` is called once for the order and once for the receipt.\n2. Between the two calls the date can change.\n\nThe fix is to read the time once and pass it on:\n\n```ts\nconst now = new Date();\nconst receipt = createReceipt(order, dayOf(now));\n```\n\nI ran it 200 times since: **no failure**.',
        ),
      ),
      user(
        say(
          '原来如此。在说明里也记一笔吧。',
          'Nice catch. Please leave a short note in the readme too.',
        ),
      ),
      agent(
        say(
          '记好了：同一页上的日期都来自同一时刻。',
          'Done. The readme now says that dates on one page come from one moment.',
        ),
      ),
    ],
  },
  {
    id: 'sess_signups',
    title: say('每周注册人数', 'Sign-ups per week'),
    project: 'atlas-web',
    minutesAgo: 60 * 26,
    messages: [
      user(
        say(
          '把最近五周的注册人数画成图表。',
          'Draw the sign-ups of the last five weeks as a chart.',
        ),
      ),
      tool('write_file', 'docs/signups.svg', 'written, 0.7 KB'),
      agent(
        say(
          '数据如下，图表存在 `docs/signups.svg`。\n\n| 周 | 注册 | 变化 |\n| --- | ---: | ---: |\n| 31 | 40 | |\n| 32 | 58 | +45 % |\n| 33 | 52 | −10 % |\n| 34 | 86 | +65 % |\n| 35 | 114 | +33 % |\n\n第 34 周的上升，正是新落地页上线的时候。\n\n![注册](docs/signups.png) ![访问](docs/visits.png)',
          'Here are the numbers, and the chart is in `docs/signups.svg`.\n\n| week | sign-ups | change |\n| --- | ---: | ---: |\n| 31 | 40 | |\n| 32 | 58 | +45 % |\n| 33 | 52 | −10 % |\n| 34 | 86 | +65 % |\n| 35 | 114 | +33 % |\n\nThe jump in week 34 is the day the new landing page went live.\n\n![Sign-ups](docs/signups.png) ![Visits](docs/visits.png)',
        ),
      ),
    ],
  },
  {
    id: 'sess_booking',
    title: say('同一时段重复预约', 'One table, booked twice'),
    project: bookingProject(say),
    minutesAgo: 180,
    extra: { userState: null },
    messages: [
      user(
        say(
          '有顾客反映，两个人同时点提交，会订到同一张桌子。',
          'Two guests who press the button at the same time get the same table.',
        ),
      ),
      agent(
        say(
          '这是并发问题：两个请求都在对方写入之前检查了空位。我看看提交的流程。',
          'Both requests look for a free table before the other has written. Let me see how a booking is stored.',
        ),
      ),
      tool(
        'read_file',
        'cat pages/reserve.js',
        'export function isFree(table, slot, reservations) …',
      ),
      agent(
        say(
          '建议把“检查”和“写入”放进同一个事务，并加一个唯一约束：\n\n```sql\ncreate unique index one_per_slot\n  on reservations (table_id, slot);\n```\n\n这样第二个请求会直接失败，页面上提示：\n\n> 这个时段刚刚被订走了，请换一个时间。',
          'I suggest to check and write in one transaction, and to let the database refuse the second:\n\n```sql\ncreate unique index one_per_slot\n  on reservations (table_id, slot);\n```\n\nThe page then says:\n\n> Somebody was faster. Please choose another time.',
        ),
      ),
    ],
  },
  {
    id: 'sess_report',
    title: say('整理本周周报', 'The report of this week'),
    project: bookingProject(say),
    minutesAgo: 60 * 50,
    messages: [
      user(
        say(
          '根据提交记录写一份周报，三条以内。',
          'Write the report of this week from the commits, in three points at most.',
        ),
      ),
      tool(
        'run_command',
        'git log --since="1 week ago" --oneline',
        say('9f2c1aa 预约确认通知\n…', '9f2c1aa Confirm bookings by message\n…'),
      ),
      agent(
        say(
          '**本周周报**\n\n- 上线预约确认通知，顾客不再需要打电话询问\n- 修复重复预约的问题\n- 首页加载时间从 2.1 秒降到 0.9 秒',
          '**This week**\n\n- Guests get a message when their table is confirmed, and no longer call\n- No table is booked twice\n- The first page loads in 0.9 s instead of 2.1 s',
        ),
      ),
    ],
  },
  {
    id: 'sess_hangzhou',
    title: say('杭州周末两日游', 'A weekend in Hangzhou'),
    project: 'notes',
    minutesAgo: 60 * 75,
    messages: [
      user(
        say(
          '我们在杭州有两天时间，喜欢走路，有什么建议？',
          'We have two days in Hangzhou and like walking. Any ideas?',
        ),
      ),
      agent(
        say(
          '两天都可以慢慢走：\n\n- **周六：**清早去西湖，趁人少走一遍白堤，下午到龙井喝茶。\n- **周日：**走九溪十八涧，在村里吃午饭，傍晚去运河边。\n\n我写进了 `hangzhou.md`，可以带着走。',
          'Two quiet days on foot:\n\n- **Saturday:** West Lake early, the causeway before the crowds, tea in Longjing in the afternoon.\n- **Sunday:** Nine Creeks trail, lunch in the village, the canal in the evening.\n\nI put it into `hangzhou.md`, so you can take it along.',
        ),
      ),
    ],
  },
];
