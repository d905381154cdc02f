/*
 * Supplies the code and tables for the guide's section on custom agents: an example dialogue, a
 * runnable sample, the commands that register it, and the meaning of each event. The sample
 * answers `/caps` with one JSON line; for `/run` it reads stdin to its end, then prints a `delta`
 * and a `final` line. A session id given with `--resume` comes back unchanged, otherwise a new one
 * is made from the clock. The sample joins strings with `+`, because backticks or `${` would need
 * escapes inside this template literal.
 */
import type { PlainMessageKey } from '@/i18n/keys';
import type { Term } from '@/web/guide/docsTables';

export const CUSTOM_AGENT_EVENT_TABLE: Term[] = [
  ['delta', 'docs_custom_agent_event_delta'],
  ['final', 'docs_custom_agent_event_final'],
  ['error', 'docs_custom_agent_event_error'],
  ['tool-call', 'docs_custom_agent_event_tool_call'],
  ['tool-result', 'docs_custom_agent_event_tool_result'],
];

export const CUSTOM_AGENT_BOUNDARIES: PlainMessageKey[] = [
  'docs_custom_agent_boundary_start',
  'docs_custom_agent_boundary_notify',
  'docs_custom_agent_boundary_internal',
];

/**
 * The doubled backslash shows the reader `\n` as two characters. A single one would put a real
 * line break inside the JSON and split the event over two lines.
 */
export const CUSTOM_AGENT_FLOW = `# vantorel agent add
my-agent.js /caps
{"name":"My Agent","models":["echo"],"defaultModel":"echo","mode":"spawn","resume":true}

# One message
echo "Why does the login test fail?" | my-agent.js /run --workdir ~/shop --model echo
{"state":"delta","text":"Reading the test…\\n"}
{"state":"tool-call","name":"read_file","args":{"path":"login.test.ts"}}
{"state":"tool-result","name":"read_file","result":"42 lines"}
{"state":"delta","text":"It expects the old page title."}
{"state":"final","agentSessionId":"a1","usage":{"inputTokens":812,"outputTokens":64}}`;

/**
 * Must run on every Node.js version that the command-line tool supports, and with any file name. Therefore it
 * uses neither `import` nor `require`, which don't work with every extension.
 */
export const CUSTOM_AGENT_MINIMAL_SAMPLE = `#!/usr/bin/env node
const [call, ...options] = process.argv.slice(2);
const option = (name) => (options.includes(name) ? options[options.indexOf(name) + 1] : null);
const print = (line) => console.log(JSON.stringify(line));

if (call === '/caps') {
  print({
    name: 'My Agent',
    models: ['echo'],
    defaultModel: 'echo',
    mode: 'spawn',
    resume: true,
    version: '1.0.0',
  });
} else if (call === '/run') {
  let message = '';
  process.stdin.setEncoding('utf8');
  process.stdin.on('data', (part) => {
    message += part;
  });
  process.stdin.on('end', () => {
    print({ state: 'delta', text: 'You said: ' + message.trim() });
    print({ state: 'final', agentSessionId: option('--resume') || 'my-' + Date.now() });
  });
} else {
  console.error('Unknown call: ' + call);
  process.exitCode = 1;
}`;

export const CUSTOM_AGENT_REGISTER = `chmod +x /path/to/my-agent.js
vantorel agent add my-agent --command "node /path/to/my-agent.js"
vantorel agent list
vantorel stop && vantorel start`;
