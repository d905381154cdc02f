import type { Methods } from '../method';

const SKILLS = [
  {
    id: 'review',
    name: 'Review changes',
    description: 'Reads what is not committed yet and points out mistakes before anybody else does',
    kind: 'skill',
    source: 'personal',
  },
  {
    id: 'release-notes',
    name: '发布说明',
    description: '根据提交记录，按本项目的格式写发布说明',
    kind: 'skill',
    source: 'project',
  },
  { id: 'charts:draw', name: 'Draw a chart', kind: 'plugin_skill', source: 'plugin' },
];

/** The character before a skill's name in a prompt. */
const MARKS = new Map([
  ['claude', '/'],
  ['codex', '$'],
]);

/** The skills and plugins that are installed for an agent. */
export const capabilityMethods: Methods = {
  'agent.capabilities.list': ({ agentType }: { agentType: string }) => {
    const mark = MARKS.get(agentType);
    const skills = mark ? SKILLS : [];
    const capabilities = skills.map((skill) => ({ ...skill, invocation: mark + skill.id }));
    return { supported: !!mark, capabilities };
  },
};
