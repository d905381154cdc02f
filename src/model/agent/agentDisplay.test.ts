import { expect, it } from 'vitest';
import {
  AGENT_TEXT_COLORS,
  getAgentAbbreviation,
  getAgentDisplayName,
} from '@/model/agent/agentDisplay';

it.each([
  ['codex', '  ', 'Codex', 'Cx'],
  ['pi', undefined, 'Kivo', 'Ki'],
  ['acp:my-cool_agent', undefined, 'My Cool Agent', 'MC'],
  ['custom:x', undefined, 'X', 'X'],
  ['custom:x', 'Übersetzer', 'Übersetzer', 'ÜB'],
  ['constructor', undefined, 'Constructor', 'CO'],
  ['', undefined, '', 'AI'],
])(
  'the agent type %s with the custom name %s is shown as "%s" and "%s"',
  (type, customName, name, badge) => {
    expect(getAgentDisplayName(type, customName)).toBe(name);
    expect(getAgentAbbreviation(type, customName)).toBe(badge);
  },
);

it('uses darker shades for the manager than for other agents', () => {
  expect(AGENT_TEXT_COLORS.manager).toBe('text-teal-800 dark:text-teal-300');
  expect(AGENT_TEXT_COLORS.opencode).toBe('text-teal-700 dark:text-teal-400');
});
