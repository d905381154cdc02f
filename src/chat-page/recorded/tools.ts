import type { ToolDetailStatus } from '@/chat-page/channel';
import { agent, shell, tool, user } from '@/chat-page/recorded/messages';

const UNFETCHED: ToolDetailStatus[] = ['loading', 'offline', 'unsupported', 'unavailable', 'error'];

const testLog = Array.from(
  { length: 40 },
  (_, index) =>
    `\u001b[32m✓\u001b[39m src/upload/case${index + 1}.test.ts \u001b[2m(${3 + (index % 9)} tests)\u001b[22m`,
).join('\n');

export const tools = [
  user('Read every file of the upload folder.'),
  ...Array.from({ length: 45 }, (_, index) =>
    tool({ name: 'read', args: { path: `src/upload/part${index + 1}.ts` }, result: 'export {};' }),
  ),
  user('Now run the checks.'),
  shell('npm test', testLog),
  shell('npm run lint', 'Linting 10%\rLinting 80%\r\u001b[32mNo problems found.\u001b[0m'),
  agent('Tests and lint are green. I am committing the change.'),
  shell('git commit -am "Cancel an attempt before its retry"', '2 files changed'),
  user('What did the machine keep for itself?'),
  tool({ name: 'shell', command: 'du -sh node_modules', result: '412M', detailStatus: 'loaded' }),
  tool({ name: 'search', argsSummary: { pattern: 'retry' }, resultOmitted: true }),
  tool({ name: 'context', args: { notes: ['<turn_aborted>Stopped.</turn_aborted>'] } }),
  tool({ name: 'shell', resultOmitted: true, detailAvailable: true, detailRef: 'call-4' }),
  ...UNFETCHED.map((detailStatus) => tool({ name: 'shell', detailStatus })),
];

export const running = [
  user('Upgrade the database driver and mend what breaks.'),
  agent('First I will see where it is used.', { thinking: 'The driver changed its transactions.' }),
  shell('grep -rl "sqlite" src', 'src/storage/open.ts\nsrc/storage/migrate.ts'),
  agent('Only two files. Installing the new version now.'),
  agent('', { thinking: 'The lock file has to change too.' }),
  shell('npm install', 'changed 3 packages'),
  shell('npx tsc', 'src/storage/open.ts(14,7): error TS2345'),
  tool({ name: 'edit', args: { path: 'src/storage/open.ts' }, status: 'running' }),
];
