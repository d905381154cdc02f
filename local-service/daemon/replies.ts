import { basename } from 'node:path';
import type { AgentStep } from './agent';

const WANTS_CHANGE =
  /\b(run|write|change|fix|delete|install|commit)\b|运行|修改|删除|安装|提交|修复|改一下/i;
const CHINESE = /[\u4e00-\u9fff]/;

/** The answer of the demo agent: it looks at the real folder, and asks before it "changes" anything. */
export function demoReply(text: string, workDir: string, files: string[]): AgentStep[] {
  const names = files.filter((name) => !name.startsWith('.'));
  const words = CHINESE.test(text) ? chinese : english;
  const folder = basename(workDir);
  const steps: AgentStep[] = [
    { do: 'think' },
    { do: 'say', text: words.start(folder) },
    {
      do: 'tool',
      name: 'list_files',
      command: 'ls',
      args: { path: workDir },
      result: names.join('\n'),
    },
  ];
  if (!WANTS_CHANGE.test(text)) return [...steps, { do: 'say', text: words.overview(names) }];
  return [
    ...steps,
    {
      do: 'ask',
      title: words.askTitle,
      content: words.ask,
      choices: words.choices,
      allowed: [
        {
          do: 'tool',
          name: 'run_command',
          command: 'npm test',
          args: { command: 'npm test' },
          result: '12 passed (12)\nDuration 1.42s',
        },
        { do: 'say', text: words.done },
      ],
      refused: [{ do: 'say', text: words.left }],
    },
  ];
}

interface Words {
  start(folder: string): string;
  overview(names: string[]): string;
  askTitle: string;
  ask: string;
  choices: [allow: string, refuse: string];
  done: string;
  left: string;
}

const list = (names: string[]) => names.map((name) => `- \`${name}\``).join('\n');

const english: Words = {
  start: (folder) => `Let me look at \`${folder}\` first.`,
  overview: (names) =>
    `Here is what I found:\n\n${list(names)}\n\nThe entry point is small and readable. If you like, I can:\n\n1. explain how the pieces fit together,\n2. add a test for the part that changes most,\n3. or look into something that bothers you.\n\n\`\`\`ts\nexport const nextStep = 'tell me which one';\n\`\`\``,
  askTitle: 'Run a command?',
  ask: 'I would like to run `npm test` in this folder.',
  choices: ['Allow once', 'Decline'],
  done: 'Done. **All 12 tests pass**, so the change is safe to keep.',
  left: 'All right, I left everything as it was. Tell me when you want to go on.',
};

const chinese: Words = {
  start: (folder) => `我先看一下 \`${folder}\` 的内容。`,
  overview: (names) =>
    `目录里有这些内容：\n\n${list(names)}\n\n整体结构很清晰。接下来我可以：\n\n1. 说明各部分如何配合；\n2. 给改动最多的地方补一个测试；\n3. 或者先看你最关心的问题。\n\n\`\`\`ts\nexport const nextStep = '告诉我选哪一个';\n\`\`\``,
  askTitle: '需要运行命令',
  ask: '我想在这个目录里运行 `npm test`，可以吗？',
  choices: ['允许一次', '拒绝'],
  done: '完成了。**12 个测试全部通过**，这次改动可以放心保留。',
  left: '好的，我没有改动任何东西。需要继续时告诉我。',
};
