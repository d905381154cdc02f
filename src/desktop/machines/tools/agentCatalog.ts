import { getInstallableBuiltinAgents } from '@/machines/agents/agentInstallPrompt';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import * as read from '@/model/read/fields';
import { allOf, memberOf, strictly } from '@/model/read/shape';
import { accountCalls } from '@/platform/desktopHost/accountCalls';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';

// The app doesn't show this catalog. A machine's page lists the installed agents, and for all others it has the
// prompt in `machines/tools/MachineAgentHelp.tsx`.

/** An agent that can be installed on machines. */
export interface AgentCatalogEntry {
  id: string;
  name: string;
  website?: string;
  /** Such as "darwin-arm64". If absent or empty, the agent runs on every platform. */
  platforms?: string[];
}

class DesktopMachineAgentsError extends DesktopHostError {
  override name = 'DesktopMachineAgentsError';
}

const port = createDesktopPort({
  prefix: 'desktop-machine-agents',
  Failure: DesktopMachineAgentsError,
  unavailable: 'Desktop account bridge is unavailable.',
});

const call = accountCalls(
  port,
  DesktopMachineAgentsError,
  'Desktop machine agents bridge returned invalid data.',
);

/**
 * Also accepts a missing value. Returns null for it, because `undefined` would mean that the value is
 * unreadable.
 */
const absentOr =
  (reader: read.Reader<unknown>): read.Reader<unknown> =>
  (value) =>
    value === undefined ? null : reader(value);

const readEntry = strictly(
  read.record<AgentCatalogEntry>({
    id: read.id,
    name: read.id,
    website: read.text,
    platforms: read.listOf(read.text),
  }),
  { website: absentOr(read.text), platforms: absentOr(allOf(read.text)) },
);

export const listAgentCatalog = (): Promise<AgentCatalogEntry[]> =>
  call('machine.agentCatalog.list', {}, memberOf('agents', allOf(readEntry)));

/** The ids that the catalog gives to agents that are built into the client. */
const BUILT_IN = ['codebuddy-code', 'codex-acp', 'opencode'];

const platformOf = (os: string): string => {
  if (/^(?:darwin|macos)$/i.test(os)) return 'darwin-';
  return /^(?:win32|windows)$/i.test(os) ? 'windows-' : 'linux-';
};

const comparableName = (name: string) => name.trim().toLowerCase();

/** The agents that can still be installed on a machine: first the built-in ones, then the catalog's. */
export function selectInstallableAgents(
  machine: Pick<Machine, 'os' | 'agentList'> | undefined,
  installed: readonly { type: string; info?: MachineAgentInfo }[],
  catalog: readonly AgentCatalogEntry[],
): { key: string; name: string }[] {
  if (!machine) return [];
  const builtin = getInstallableBuiltinAgents(machine.agentList).map((type) => ({
    key: `builtin:${type}`,
    name: getAgentDisplayName(type),
  }));
  const taken = new Set([
    ...installed.map(({ type, info }) =>
      comparableName(getAgentDisplayName(type, info?.display?.name)),
    ),
    ...builtin.map(({ name }) => comparableName(name)),
  ]);
  const platform = platformOf(machine.os);
  const others = catalog.filter(
    ({ id, name, platforms = [] }) =>
      (platforms.length === 0 || platforms.some((each) => each.startsWith(platform))) &&
      !BUILT_IN.includes(id) &&
      !machine.agentList.includes(`acp:${id}`) &&
      !taken.has(comparableName(name)),
  );
  return [...builtin, ...others.map(({ id, name }) => ({ key: `catalog:${id}`, name }))];
}
