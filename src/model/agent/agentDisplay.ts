import type { BuiltinAgentType } from '@/model/agent/agentAvailability';

interface AgentStyle {
  name: string;
  badge: string;
  hex: string;
  /** The name of a Tailwind colour. The shades below are shades of this colour. */
  family: string;
  badgeShade?: number;
  textShade?: number;
  darkTextShade?: number;
  ringShade?: number;
}

const AGENTS: Record<BuiltinAgentType | 'gemini' | 'manager' | 'openclaw', AgentStyle> = {
  claude: { name: 'Claude', badge: 'Cl', hex: '#f97316', family: 'orange' },
  cursor: { name: 'Cursor', badge: 'Cu', hex: '#3b82f6', family: 'blue' },
  gemini: { name: 'Gemini', badge: 'Ge', hex: '#10b981', family: 'emerald' },
  codex: { name: 'Codex', badge: 'Cx', hex: '#a855f7', family: 'purple' },
  workbuddy: {
    name: 'WorkBuddy',
    badge: 'Wb',
    hex: '#2563eb',
    family: 'blue',
    badgeShade: 600,
    ringShade: 500,
  },
  // The app does not offer this agent, but a session may have it.
  openclaw: { name: 'Disabled Agent', badge: '--', hex: '#f59e0b', family: 'amber' },
  opencode: { name: 'opencode', badge: 'Op', hex: '#14b8a6', family: 'teal' },
  // The service's own agent. "pi-coding-agent" is a different product.
  pi: { name: 'Kivo', badge: 'Ki', hex: '#6366f1', family: 'indigo' },
  'pi-coding-agent': { name: 'Pi', badge: 'Pi', hex: '#0ea5e9', family: 'sky' },
  manager: {
    name: 'Manager',
    badge: 'Mg',
    hex: '#0f766e',
    family: 'teal',
    badgeShade: 700,
    textShade: 800,
    darkTextShade: 300,
    ringShade: 500,
  },
};

export const AGENT_DISPLAY_NAME = perType((agent) => agent.name);

// The app shows an agent's type only by its name. It uses none of the following badges and colours.

export const AGENT_ABBREV = perType((agent) => agent.badge);
export const AGENT_HEX = perType((agent) => agent.hex);

export const AGENT_BADGE_COLORS = perType(
  ({ family, badgeShade = 500 }) => `bg-${family}-${badgeShade}`,
);
export const AGENT_BG_COLORS = perType(({ family }) => `bg-${family}-100 dark:bg-${family}-900/20`);
export const AGENT_TEXT_COLORS = perType(
  ({ family, textShade = 700, darkTextShade = 400 }) =>
    `text-${family}-${textShade} dark:text-${family}-${darkTextShade}`,
);
export const AGENT_RING_COLORS = perType(
  ({ family, ringShade = 400 }) => `ring-2 ring-${family}-${ringShade}`,
);

export function getAgentDisplayName(agentType: string, customName?: string | null): string {
  return (
    customName?.trim() ||
    AGENT_DISPLAY_NAME[agentType] ||
    agentType
      .replace(/^(?:acp|custom):/, '')
      .replace(/[-_]+/g, ' ')
      .replace(/\b[a-z]/g, (letter) => letter.toUpperCase())
  );
}

/** Two characters, shown where there is no room for the agent's name. */
export function getAgentAbbreviation(agentType: string, customName?: string | null): string {
  const badge = AGENT_ABBREV[agentType];
  if (badge) return badge;
  const words = getAgentDisplayName(agentType, customName).split(/\s+/).filter(Boolean);
  const [first = 'AI', second] = words.map((word) => [...word]);
  const initials = second ? [first[0], second[0]] : [...first].slice(0, 2);
  return initials.join('').toUpperCase();
}

/**
 * Makes a table with one value for each agent type. The table has no prototype: otherwise an agent type
 * named "constructor" would find an inherited member.
 */
function perType(pick: (agent: AgentStyle) => string): Record<string, string | undefined> {
  const table: Record<string, string | undefined> = Object.create(null);
  for (const [type, agent] of Object.entries(AGENTS)) table[type] = pick(agent);
  return table;
}
