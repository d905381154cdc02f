import { expect, test } from 'vitest';
import {
  buildAgentInstallPrompt,
  buildCatalogAgentInstallPrompt,
  getInstallableBuiltinAgents,
} from './agentInstallPrompt';

const numbersOf = (prompt: string) => prompt.match(/^\d(?=\. )/gm)?.join('');

test.each([
  ['workbuddy', 'WorkBuddy', 'codebuddy', '12345'],
  ['cursor', 'Cursor', 'agent', '12345'],
  ['pi-coding-agent', 'Pi', 'pi', '123456'],
])('the prompt for %s names %s and its command', (type, name, command, numbers) => {
  const prompt = buildAgentInstallPrompt(type);
  expect(prompt).toMatch(new RegExp(`^请帮我在当前这台机器上安装 ${name} CLI，`));
  expect(prompt).toContain(`1. 先检查 \`${command}\``);
  expect(numbersOf(prompt)).toBe(numbers);
  expect(prompt.split('\n').at(-1)).toMatch(/^接入验证：/);
});

test('an agent of the catalogue is named with its page, if it has one', () => {
  const website = 'https://tool.example';
  expect(buildCatalogAgentInstallPrompt({ name: 'Tool', website })).toContain(
    `安装 Tool，并直接执行安装，不要只给教程。\n\n要求：\n1. 官方页面：${website}\n`,
  );
  expect(buildCatalogAgentInstallPrompt({ name: 'Tool' })).toContain('1. 请从该 Agent 的官方渠道');
});

test("installed agents and the service's own agent are not offered", () => {
  expect(getInstallableBuiltinAgents(['codex', 'cursor', 'gemini'])).toEqual([
    'claude',
    'workbuddy',
    'opencode',
    'pi-coding-agent',
  ]);
});
