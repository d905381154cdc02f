import { createStore } from 'zustand/vanilla';
import { describeFailure } from '@/i18n/describeFailure';
import { builtinAgent } from '@/model/agent/agentAvailability';
import { currentOnly } from '@/model/async/currentOnly';
import { payloadOf } from '@/model/machine/machineAnswer';
import { id, listOrEmpty, oneOf, record, text, textOrEmpty } from '@/model/read/fields';
import { readable } from '@/model/screen/screenModel';
import type { MachineRelay } from '@/sync/relay/createUseRelay';

/** A skill or a plugin that is installed for an agent. */
export interface AgentCapability {
  id: string;
  name: string;
  /** The text that calls the capability in a prompt. */
  invocation: string;
  description?: string;
  /** "plugin_skill" if the capability belongs to a plugin. */
  kind: string;
  source?: 'personal' | 'project' | 'plugin' | 'system';
}

const readCapabilities = listOrEmpty(
  record<AgentCapability>({
    id,
    name: textOrEmpty,
    invocation: id,
    description: text,
    kind: textOrEmpty,
    source: oneOf('personal', 'project', 'plugin', 'system'),
  }),
);

/** The agent whose capabilities are listed. Each owner has its own `AgentCapabilities`. */
export interface CapabilityOwner {
  agentType: string;
  machineId: string | null | undefined;
  workDir: string;
}

interface AgentCapabilitiesState {
  visible: boolean;
  capabilities: readonly AgentCapability[];
  loading: boolean;
  /** The failure as the machine described it. Empty if an old daemon gave no reason. */
  failure: string | null;
}

export type AgentCapabilities = ReturnType<typeof createAgentCapabilities>;

export function createAgentCapabilities(
  { agentType, machineId, workDir }: CapabilityOwner,
  channel: () => MachineRelay,
) {
  const store = createStore<AgentCapabilitiesState>()(() => ({
    visible: false,
    capabilities: [],
    loading: false,
    failure: null,
  }));
  const { setState } = store;
  const supported = !!builtinAgent(agentType)?.listsCapabilities;
  const requests = currentOnly();

  async function refresh(): Promise<void> {
    const { state, send } = channel();
    if (!machineId || state !== 'connected' || !supported) return;
    const isCurrent = requests.begin();
    setState({ loading: true, failure: null });
    const params = { agentType, workDir };
    const outcome = await send({ type: 'req', method: 'agent.capabilities.list', params })
      .then((answer) => payloadOf(answer))
      .then(
        (list) => ({
          capabilities: list.supported === false ? [] : readCapabilities(list.capabilities),
        }),
        (error) => ({ capabilities: [], failure: describeFailure(error) }),
      );
    if (isCurrent()) setState({ ...outcome, loading: false });
  }

  return {
    ...readable(store),
    supported,
    refresh,
    stop() {
      requests.cancel();
      setState({ loading: false });
    },
    /** The last list is shown until the new one has arrived. */
    open(): Promise<void> {
      setState({ visible: true, failure: null });
      return refresh();
    },
    close: () => setState({ visible: false }),
    dismissFailure: () => setState({ failure: null }),
  };
}
