import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { barChartPng } from './barChartPng';
import { bookingProject } from './demoTalks';
import type { Say } from './say';
import { textPdf } from './textPdf';

type FilesByPath = Record<string, string | Uint8Array>;

const demoFiles = (say: Say): FilesByPath => ({
  'atlas-web/README.md': `# Atlas Web

The customer portal. \`npm run dev\` starts it on port 5173.

| part | what it does |
| --- | --- |
| \`src/login.ts\` | sign-in form and its rules |
| \`src/dates.ts\` | one place for every date on screen |
| \`src/checkout.test.ts\` | the way from cart to receipt |
`,
  'atlas-web/package.json': `{
  "name": "atlas-web",
  "private": true,
  "scripts": { "dev": "vite", "test": "vitest run" }
}
`,
  'atlas-web/src/login.ts': `const PHONE = /^1\\d{10}$/;

export function validateLogin(phone: string, code: string): string | null {
  if (!PHONE.test(phone.trim())) return '${say('请输入 11 位手机号', 'Enter 11 digits')}';
  if (!/^\\d{4,6}$/.test(code.trim())) return '${say('验证码为 4 到 6 位数字', 'The code has 4 to 6 digits')}';
  return null;
}
`,
  'atlas-web/src/dates.ts': `export const dayOf = (time: Date) => time.toISOString().slice(0, 10);
`,
  'atlas-web/src/checkout.test.ts': `import { expect, it } from 'vitest';

it('shows the receipt after the payment', async () => {
  expect(await pay({ amount: 128 })).toMatchObject({ status: 'paid' });
});
`,
  'atlas-web/docs/signups.svg': `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 180" width="320" height="180">
  <rect width="320" height="180" fill="#f8fafc"/>
  <g fill="#2563eb">
    <rect x="36" y="110" width="36" height="40"/><rect x="88" y="92" width="36" height="58"/>
    <rect x="140" y="98" width="36" height="52"/><rect x="192" y="64" width="36" height="86"/>
    <rect x="244" y="36" width="36" height="114"/>
  </g>
  <path d="M24 150h272" stroke="#94a3b8"/>
  <text x="24" y="24" font-family="sans-serif" font-size="13" fill="#334155">Sign-ups per week</text>
</svg>
`,
  'atlas-web/docs/signups.png': barChartPng([40, 58, 52, 86, 114], [37, 99, 235]),
  'atlas-web/docs/visits.png': barChartPng([910, 870, 1040, 1620, 1480], [5, 150, 105]),
  'atlas-web/docs/report.pdf': textPdf([
    'Sign-ups, weeks 31 to 35',
    '',
    'Sign-ups rose from 40 to 114 a week.',
    '新的落地页在第 34 周上线，注册人数增长了六成以上。',
  ]),
  'atlas-web/docs/landing.html': `<!doctype html>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Atlas</title>
<body style="font-family: sans-serif; margin: 48px 24px; text-align: center">
  <h1>Everything you ordered, in one place</h1>
  <p>Receipts, deliveries and returns.</p>
  <button onclick="this.textContent = 'Thank you!'" style="font-size: 16px; padding: 10px 24px">
    Sign up
  </button>
</body>
`,
  'atlas-web/.gitignore': 'node_modules/\ndist/\n',
  [`${bookingProject(say)}/${say('说明.md', 'about.md')}`]: say(
    `# 餐厅预约小程序

- 顾客选日期、时段和人数
- 同一桌同一时段只能有一个预约
- 店家在后台确认后，顾客收到通知
`,
    `# Tables for tonight

- Guests choose a day, a time and how many they are
- A table has one booking at a time
- Once the restaurant has confirmed, the guest gets a message
`,
  ),
  [`${bookingProject(say)}/pages/reserve.js`]: `export function isFree(table, slot, reservations) {
  return !reservations.some((item) => item.table === table && item.slot === slot);
}
`,
  'notes/hangzhou.md': say(
    `# 杭州两日

1. 早上八点前到西湖，那时最安静
2. 龙井村喝茶、吃午饭
3. 晚上去运河边
`,
    `# Hangzhou, two days

1. West Lake before eight, while it is quiet
2. Longjing village for tea and lunch
3. The canal at night
`,
  ),
});

export const writeDemoFiles = (folder: string, say: Say): Promise<void> =>
  writeFiles(folder, demoFiles(say));

export async function writeFiles(folder: string, files: FilesByPath): Promise<void> {
  await mkdir(folder, { recursive: true });
  for (const [path, content] of Object.entries(files)) {
    const file = join(folder, path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, content);
  }
}
