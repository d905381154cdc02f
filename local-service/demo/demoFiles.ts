import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { barChartPng } from './barChartPng';
import { textPdf } from './textPdf';

const FILES: Record<string, string | Uint8Array> = {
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
  if (!PHONE.test(phone.trim())) return '请输入 11 位手机号';
  if (!/^\\d{4,6}$/.test(code.trim())) return '验证码为 4 到 6 位数字';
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
  '餐厅预约/说明.md': `# 餐厅预约小程序

- 顾客选日期、时段和人数
- 同一桌同一时段只能有一个预约
- 店家在后台确认后，顾客收到通知
`,
  '餐厅预约/pages/reserve.js': `export function isFree(table, slot, reservations) {
  return !reservations.some((item) => item.table === table && item.slot === slot);
}
`,
  'notes/hangzhou.md': `# Hangzhou, two days

1. West Lake before eight, while it is quiet
2. Longjing village for tea and lunch
3. The canal at night
`,
};

export const writeDemoFiles = (folder: string): Promise<void> => writeFiles(folder, FILES);

export async function writeFiles(folder: string, files: typeof FILES): Promise<void> {
  await mkdir(folder, { recursive: true });
  for (const [path, content] of Object.entries(files)) {
    const file = join(folder, path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, content);
  }
}
