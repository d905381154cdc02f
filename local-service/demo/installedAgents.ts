/*
 * Describes a machine's agents as constant data, chosen to differ: some are ready and others still
 * need authentication, and their lists of models are long, short or absent. `agentList` repeats
 * the `type` of each entry in `agents`, in the same order, so a new agent has to be added to both.
 */
import type { Machine } from '@/model/machine/machine';

/**
 * Shared by reference with the default model of `claude`. `codex` spreads it into a new array to
 * add `xhigh`, which leaves this one as it is. That extra entry is needed there because
 * `defaultReasoningEffort` names it.
 */
const EFFORTS = [
  { id: 'low', name: 'Low' },
  { id: 'medium', name: 'Medium' },
  { id: 'high', name: 'High' },
];

/**
 * `claude` and `codex` hold this very object, so a change to it would show in both. `opencode`
 * gets a copy in which `level`, written after the spread, replaces `hard` with `partial`.
 */
const PROTECTION = {
  level: 'hard',
  executableFingerprint: 'local',
  runtimeVersion: '1.0.0',
  platform: 'darwin',
};

/** Enough models that the app shows them in a sheet with a search, not as chips. */
const MANY_MODELS = ['Alder', 'Birch', 'Cedar', 'Maple'].flatMap((family) =>
  [
    ['Mini', 'Quick answers'],
    ['Base', 'For everyday work'],
    ['Max', 'For long and difficult work'],
  ].map(([size, description]) => ({
    id: `${family}-${size}`.toLowerCase(),
    name: `${family} ${size}`,
    description,
    isDefault: family === 'Alder' && size === 'Base',
  })),
);

/** The agents that are installed on the demo account's machine. */
export const HOME_AGENTS: Pick<Machine, 'agentList' | 'agents'> = {
  agentList: ['claude', 'codex', 'gemini', 'opencode', 'acp:scribe'],
  agents: [
    {
      type: 'claude',
      display: { name: 'Claude', version: '2.1.0' },
      authState: 'ready',
      supportsManagerMode: true,
      managedAgentProtection: PROTECTION,
      models: [
        { id: 'default', name: 'Default', isDefault: true, supportedReasoningEfforts: EFFORTS },
        { id: 'large', name: 'Large', description: 'For long and difficult work' },
        { id: 'small', name: 'Small', description: 'Quick answers' },
      ],
    },
    {
      type: 'codex',
      display: { name: 'Codex', version: '0.48.0' },
      authState: 'ready',
      managedAgentProtection: PROTECTION,
      models: [
        {
          id: 'standard',
          name: 'Standard',
          isDefault: true,
          supportedReasoningEfforts: [...EFFORTS, { id: 'xhigh', name: 'Extra high' }],
          defaultReasoningEffort: 'xhigh',
        },
      ],
    },
    { type: 'gemini', display: { name: 'Gemini', version: '0.9.1' }, authState: 'required' },
    {
      type: 'opencode',
      authState: 'ready',
      managedAgentProtection: { ...PROTECTION, level: 'partial' },
      models: MANY_MODELS,
    },
    {
      type: 'acp:scribe',
      integration: 'acp',
      display: { name: 'Scribe', version: '1.2.0' },
      authState: 'required',
      acpAuthMethods: [{ id: 'browser' }],
      acpCapabilities: {
        listSessions: true,
        loadSession: true,
        resumeSession: true,
        fileRead: true,
      },
    },
  ],
};
