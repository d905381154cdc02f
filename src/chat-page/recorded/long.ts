/*
 * Generates conversations and answers of a chosen length from a few templates. Everything depends
 * on the index alone, so the same arguments give the same text again. The module names repeat
 * after seven sections or turns.
 */
import { agent, fenced, type Step, shell, user } from '@/chat-page/recorded/messages';

const MODULES = ['queue', 'chunks', 'digest', 'progress', 'resume', 'limits', 'cleanup'];

/**
 * Index 9 gives "digest", as 9 % 7 is 2.
 */
const moduleAt = (index: number) => MODULES[index % MODULES.length] ?? '';

function section(index: number): string {
  const name = moduleAt(index);
  return `## ${index + 1}. The ${name} module

src/upload/${name}.ts:${12 + index} owns one step of an upload. It takes what the step before it produced, does its part **once**, and hands the result on. Nothing in it knows about the screen, so it can be tested with a list of bytes and a fake clock.

- It keeps no state between two files.
- A failure is retried after $2^n$ seconds, three times at most.
- Cancelling calls \`abort()\` and waits for the answer.

${fenced('ts', `export async function ${name}(file: Upload) {\n  for await (const part of file.parts()) {\n    await send(part, { signal: file.signal });\n  }\n}`)}

`;
}

/** An answer of ordinary blocks with at least this many characters. */
export function longAnswer(length: number): string {
  let text = '';
  // Sections are added whole, so the text usually runs past the length; a length of 0 gives an
  // empty answer.
  for (let index = 0; text.length < length; index++) text += section(index);
  return text.trimEnd();
}

/** Turns of very different heights, as in a conversation of several days. */
export function manyTurns(count: number): Step[] {
  // Five turns make 2 + 4 + 4 + 2 + 4 = 16 steps, so 500 turns make 1600. Names repeat after seven
  // turns and shapes after five, so a pair of both returns after 35.
  return Array.from({ length: count }, (_, index) => {
    const name = moduleAt(index);
    const question = user(`Turn ${index + 1}: how does the ${name} module look now?`);
    if (index % 5 === 0) return [question, agent(section(index))];
    if (index % 5 === 3) return [question, agent(`\`${name}.ts\` 没有变化，可以直接合并。`)];
    return [
      question,
      shell(`npx vitest run ${name}`, `${index + 8} passed`),
      shell('git diff --stat', `src/upload/${name}.ts | 6 ++++--`),
      agent(
        `All ${index + 8} tests pass. I changed six lines in src/upload/${name}.ts and left its interface as it was.`,
      ),
    ];
  }).flat();
}
