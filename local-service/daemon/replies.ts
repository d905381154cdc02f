import { basename, extname } from 'node:path';
import type { AgentStep } from './agent';

const WANTS_TESTS = /\b(run|tests?|build|install|commit)\b|运行|测试|提交|安装/i;
const WANTS_WORK =
  /\b(write|create|change|fix|delete|save)\b|写|生成|整理|新建|修改|修复|改一下|删除|保存/i;
/** A person's "yes" to the offer at the end of the first answer. */
const AGREES = /^\s*(yes|ok|sure|please|go|好|可以|行|嗯|对|要)/i;
const ENGLISH = /^[^\u4e00-\u9fff]*[a-z][^\u4e00-\u9fff]*$/i;

/** The answer of the demo agent. It looks at the real folder, and asks before it does more. */
export function demoReply(text: string, workDir: string, files: string[]): AgentStep[] {
  const names = files.filter((name) => !name.startsWith('.'));
  const words = ENGLISH.test(text) ? english : chinese;
  const steps: AgentStep[] = [
    { do: 'think' },
    { do: 'say', text: words.start(basename(workDir)) },
    {
      do: 'tool',
      name: 'list_files',
      command: 'ls',
      args: { path: workDir },
      result: names.join('\n'),
    },
  ];
  const { choices } = words;
  const refused: AgentStep[] = [{ do: 'say', text: words.left }];
  if (WANTS_TESTS.test(text)) {
    const result = '12 passed (12)\nDuration 1.42s';
    const allowed: AgentStep[] = [
      { do: 'tool', name: 'run_command', command: 'npm test', result },
      { do: 'say', text: words.tested },
    ];
    return [...steps, { do: 'ask', ...words.mayTest, choices, allowed, refused }];
  }
  if (WANTS_WORK.test(text) || AGREES.test(text)) {
    const path = unusedName(words.planFile, files);
    const content = words.plan(text.trim(), names);
    const allowed: AgentStep[] = [
      {
        do: 'tool',
        name: 'write_file',
        args: { path },
        result: content,
        writes: { path, content },
      },
      { do: 'say', text: words.planned(path) },
    ];
    return [...steps, { do: 'ask', ...words.mayWrite(path), choices, allowed, refused }];
  }
  return [...steps, { do: 'say', text: words.overview(names) }];
}

/** The folder may belong to a real person, so no file in it is overwritten. */
function unusedName(name: string, taken: string[]): string {
  const extension = extname(name);
  let free = name;
  for (let count = 2; taken.includes(free); count += 1) {
    free = `${basename(name, extension)}-${count}${extension}`;
  }
  return free;
}

interface Question {
  title: string;
  content: string;
}

interface Words {
  start(folder: string): string;
  overview(names: string[]): string;
  choices: [allow: string, refuse: string];
  left: string;
  mayTest: Question;
  tested: string;
  planFile: string;
  mayWrite(file: string): Question;
  plan(wish: string, names: string[]): string;
  planned(file: string): string;
}

const code = (names: string[]) => names.map((name) => `\`${name}\``);
const list = (names: string[]) =>
  code(names)
    .map((name) => `- ${name}`)
    .join('\n');

const english: Words = {
  start: (folder) => `Let me look at \`${folder}\` first.`,
  overview: (names) =>
    `Here is what I found:\n\n${list(names)}\n\nTell me what to do with it. For example:\n\n- **Write a plan**, and I save it as a file in this folder\n- **Run the tests**, and I ask you before I do`,
  choices: ['Allow once', 'Decline'],
  left: 'All right, I left everything as it was. Tell me when you want to go on.',
  mayTest: { title: 'Run a command?', content: 'I would like to run “npm test” in this folder.' },
  tested: 'Done. **All 12 tests pass**, so the change is safe to keep.',
  planFile: 'plan.md',
  mayWrite: (file) => ({
    title: 'Write a file?',
    content: `I would like to put a plan into “${file}” before I begin.`,
  }),
  plan: (wish, names) =>
    `# Plan\n\n> ${wish}\n\n1. Read ${code(names.slice(0, 3)).join(', ') || 'what is there'}\n2. Make the smallest change that helps, and test it\n3. Write down what is different now\n`,
  planned: (file) =>
    `The plan is in \`${file}\`. Open it here to read or save it, and tell me what you would change.`,
};

const chinese: Words = {
  start: (folder) => `我先看一下 \`${folder}\` 的内容。`,
  overview: (names) =>
    `目录里有这些内容：\n\n${list(names)}\n\n接下来要做什么，直接告诉我。例如：\n\n- **写一份计划**，我会存成这个目录里的文件\n- **运行测试**，动手之前我会先问你`,
  choices: ['允许一次', '拒绝'],
  left: '好的，我没有改动任何东西。需要继续时告诉我。',
  mayTest: { title: '需要运行命令', content: '我想在这个目录里运行“npm test”，可以吗？' },
  tested: '完成了。**12 个测试全部通过**，这次改动可以放心保留。',
  planFile: '计划.md',
  mayWrite: (file) => ({
    title: '需要写入文件',
    content: `动手之前，我想先把计划写进“${file}”，可以吗？`,
  }),
  plan: (wish, names) =>
    `# 计划\n\n> ${wish}\n\n1. 读一遍${code(names.slice(0, 3)).join('、') || '现有的内容'}\n2. 先做最小的改动，并测试\n3. 写下改了什么\n`,
  planned: (file) => `计划写好了，在 \`${file}\` 里。点开就能查看或保存，想改哪里告诉我。`,
};
