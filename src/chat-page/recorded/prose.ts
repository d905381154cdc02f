/*
 * Holds hand-written conversations that cover the markup an answer can contain: lists, tables,
 * code, formulas and several scripts. Each export is a list of steps in the order of the
 * conversation, still without ids and times. The texts are template literals, so their line breaks
 * and indentation are part of the Markdown, and re-indenting them would change what they mean.
 */
import { agent, fenced, shell, user } from '@/chat-page/recorded/messages';

/**
 * Keeps backslashes as they are written. In a plain template literal, the \b of \begin would
 * become a backspace and \( would lose its backslash.
 */
const tex = String.raw;

/**
 * One answer has thinking beside its content, and the last one gathers task items, a table with
 * right-aligned columns, a nested list, links, a quote and a rule. The three blanks before the
 * inner points make them part of the first numbered item.
 */
export const short = [
  user('The upload test fails about one run in ten. Can you find out why?'),
  agent('I will run it in a loop first.'),
  shell('npx vitest run upload --repeat 50', '46 passed, 4 failed'),
  shell('git log -3 --oneline src/upload', '8c1f2aa Retry chunks after a time-out'),
  agent(
    `Found it. When a chunk times out, src/upload/queue.ts:48 starts the retry **before** the first attempt is cancelled, so both can finish.

${fenced('ts', 'attempt.abort();\nawait attempt.settled;\nreturn retry(chunk);')}

With this change it passed 200 runs in a row.`,
    {
      thinking: 'Every failure has two acknowledgements for one chunk, so the retry must overlap.',
    },
  ),
  user('Nice. What is left before we ship?'),
  agent(`## Before the release

- [x] Cancel an attempt before its retry
- [x] Cover the overlap in \`queue.test.ts\`
- [ ] Raise the version

| Upload | Before | After |
| --- | ---: | ---: |
| 1 MB | 0.4 s | 0.4 s |
| 200 MB | 71 s | 52 s |

### Two things to decide

1. **Retries.** Three is plenty on Wi-Fi.
   - On mobile data I would allow five.
   - The pause doubles each time.
2. **Chunk size.** See [the notes](docs/upload.md#L10-L20) and the [HTTP reference](https://example.com/http).

> Older daemons ignore the new header, so ~~a migration~~ *nothing else* is needed.

---

Say the word and I will tag it.`),
];

/**
 * Prices and a formula share the dollar sign in the question. The answer uses all four delimiters,
 * $, $$, \( and \[, and puts one display formula inside a list item, which is why that line is
 * indented.
 */
export const maths = [
  user('Plans cost $5 and $10 a month. How long do retries take if the pause is $2^n$ seconds?'),
  agent(tex`The pauses form a geometric series, so after $n$ retries you have waited

$$\sum_{k=0}^{n-1} 2^k = 2^n - 1$$

seconds. With jitter \(J \sim U(0.8,\, 1.2)\) the mean stays the same, as long as $a < b$ and $p > 0$:

\[
\begin{aligned}
\mathbb{E}[T] &= \int_{0.8}^{1.2} \frac{t\,(2^n-1)}{0.4}\,dt \\
&= 2^n - 1
\end{aligned}
\]

1. The chain of attempts has the matrix
   $$P = \begin{pmatrix} 1-p & p \\ 0 & 1 \end{pmatrix}$$
2. Its spread is $\sigma = \sqrt{\frac{1-p}{p^2}}$.

A wide formula scrolls sideways:

$$(a+b)^6 = a^6 + 6a^5b + 15a^4b^2 + 20a^3b^3 + 15a^2b^4 + 6ab^5 + b^6$$

One that cannot be read, such as $\frac{1}{\oops}$, shows its source.`),
];

const script = `import asyncio
from pathlib import Path

# A blank line and a comment do not end the block.
CHUNK = 512 * 1024


async def upload(path: Path, session, *, retries: int = 3, on_progress=lambda sent, total: None):
    total = path.stat().st_size
    with path.open("rb") as file:
        while chunk := file.read(CHUNK):
            for attempt in range(retries):
                try:
                    await session.send(chunk)
                    break
                except TimeoutError:
                    await asyncio.sleep(2 ** attempt)
            on_progress(file.tell(), total)`;

/**
 * The replaceAll indents every later line of the fence by four blanks, as the template does for
 * its first, so that the whole block stays inside item 1. The long word has 16 × 8 = 128 digits
 * after its prefix and offers no blank to break at. The last fence begins in the middle of a line,
 * right after the colon.
 */
export const code = [
  user(
    'Port this to Python, and keep `<b>tags</b>` like <b>x</b> as they are:\n\n```sh\nsplit -b 512k "$file"\n```',
  ),
  agent(`${fenced('python', script)}

To try it:

1. Install the client.
    ${fenced('bash', 'pip install -r tools/requirements.txt').replaceAll('\n', '\n    ')}
2. Run it on \`C:\\work\\.cache\\big.bin\` or on tools/__init__.py.

A block without a language, with one very long word:

${fenced('', `sha256:${'9f86d081884c7d65'.repeat(8)}`)}

And one glued to its sentence:\`\`\`bash
echo "$HOME and $PATH"
\`\`\``),
];

/**
 * Chinese emphasis stands here without blanks around it. The Arabic answer also contains a Hebrew
 * quote and an English paragraph, so the direction changes from block to block within one message.
 */
export const languages = [
  user('登录页在弱网下会卡住，帮我看看是什么原因？'),
  agent(
    `## 原因

请求没有设置超时。网络很慢时，src/login/request.ts:27 会一直等待，按钮也就一直处于 \`loading\` 状态。

我做了**两处**修改：

1. 请求在 15 秒后超时，并提示用户重试。
2. 离开页面时取消尚未完成的请求。

| 场景 | 修改前 | 修改后 |
| --- | --- | --- |
| 弱网 | 一直等待 | 15 秒后提示 |
| 断网 | 没有反应 | 立即提示 |

> 已有的 42 个测试全部通过 ✅`,
    { thinking: '先确认请求有没有超时，再看页面卸载时的处理。' },
  ),
  user('هل يمكنك تلخيص التغييرات باللغة العربية؟'),
  agent(`بالتأكيد. أضفت مهلة للطلب في الملف \`request.ts\` حتى لا تتجمد الصفحة.

- ينتهي الطلب بعد 15 ثانية.
- يُلغى الطلب عند مغادرة الصفحة.

> כל הבדיקות עברו בהצלחה.

An English paragraph in the same answer keeps its own direction.`),
];
