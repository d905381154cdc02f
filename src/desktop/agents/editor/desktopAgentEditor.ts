import { createStore } from 'zustand/vanilla';
import { agentValidationMessageKey } from '@/agents/agentValidationMessageKey';
import type { AgentAvatarDraft } from '@/agents/editor/avatarChange';
import {
  type AgentFormValues,
  draftOfValues,
  agentWorkspaceDraftSignature as signatureOf,
} from '@/agents/form/agentDraft';
import type { FormSurroundings } from '@/agents/form/formSurroundings';
import { withEdits } from '@/agents/form/unsavedChanges';
import type { DesktopAgent, desktopAgentPort } from '@/desktop/bridge/desktopAgentPort';
import type { PlainMessageKey } from '@/i18n/keys';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import { readable } from '@/model/screen/screenModel';
import { newAgentValues, prepareDesktopAgentDraft, withOnlyChoices } from './desktopAgentDraft';
import { createDesktopAgentSaveController } from './saveController';

export interface DesktopAgentEditorState {
  values: AgentFormValues;
  /** What the values would be if the person had done nothing. */
  unedited: AgentFormValues;
  around: FormSurroundings;
  /** What the host holds; null until a new agent has been made. */
  saved: { agentId: string; draft: AgentWorkspaceDraft } | null;
  /** Waits for the next save: another picture, or the owner's again. */
  avatar: AgentAvatarDraft | 'owner' | null;
  busy: 'saving' | 'picking' | 'deleting' | null;
  /**
   * "unseen": saved, but the host does not show it yet. "uncertain": nobody knows whether it was saved,
   * and nothing is sent any more.
   */
  lock: 'unseen' | 'uncertain' | null;
  message: { key: PlainMessageKey; isError: boolean } | null;
}

type Port = typeof desktopAgentPort;

export interface DesktopAgentEditorPorts
  extends Pick<Port, 'saveAgent' | 'getAgent' | 'deleteAgent' | 'setAvatar' | 'removeAvatar'> {
  /** Whether the account for which the editor was opened is still the one signed in. */
  isSignedIn(): boolean;
  createOperationId(): string;
  /** Null when the person thinks better of it. */
  pickAvatar(): Promise<AgentAvatarDraft | null>;
  reconcile(): Promise<unknown>;
  onSaved(agentId: string): void;
  onDeleted(agentId: string): void;
}

export type DesktopAgentEditor = ReturnType<typeof createDesktopAgentEditor>;

export const isEditable = ({ busy, lock }: DesktopAgentEditorState): boolean => !busy && !lock;

/** The form as it begins with a stored agent. */
function shownAs(agent: DesktopAgent) {
  const draft = draftOfValues(agent);
  return { values: draft, unedited: draft, saved: { agentId: agent.id, draft } };
}

/** Where and with what it runs. */
const PLACE = ['machineId', 'workDir', 'runtimeAdapter'] as const;

const NOTHING_AROUND: FormSurroundings = { machines: [], projects: [] };

/** Makes an agent, or changes the one that it was opened with. */
export function createDesktopAgentEditor(
  ports: DesktopAgentEditorPorts,
  opened: DesktopAgent | null,
) {
  const proposed = newAgentValues(NOTHING_AROUND);
  const store = createStore<DesktopAgentEditorState>()(() => ({
    ...(opened ? shownAs(opened) : { values: proposed, unedited: proposed, saved: null }),
    around: NOTHING_AROUND,
    avatar: null,
    busy: null,
    lock: null,
    message: null,
  }));
  const { getState, setState } = store;
  const controller = createDesktopAgentSaveController({
    createOperationId: ports.createOperationId,
    save: ports.saveAgent,
  });
  let isOpen = false;
  const isCurrent = () => isOpen && ports.isSignedIn();
  /** What is being saved, or is still to be seen. */
  let submitted: AgentWorkspaceDraft | null = null;
  /** The host has confirmed it, and has yet to show it. */
  let confirmed: Awaited<ReturnType<Port['saveAgent']>> | null = null;
  let restarts = false;

  const say = (key: PlainMessageKey, isError = true) => setState({ message: { key, isError } });

  /** False when nobody waits for the rest any more. Fails with the reason. */
  async function saveConfiguration(draft: AgentWorkspaceDraft): Promise<boolean> {
    const { saved } = getState();
    if (saved && signatureOf(draft) === signatureOf(saved.draft)) return true;
    confirmed ??= await controller.submit(draft, saved?.agentId);
    if (!confirmed || !isCurrent()) return false;
    const { agentId, requiresRestart } = confirmed;
    if (saved) {
      const agent = await ports.getAgent(agentId).catch(() => null);
      if (!isCurrent()) return false;
      if (agent?.id !== agentId || !agent.isEditable) throw new Error('agent_projection_pending');
      setState(shownAs(agent));
    } else {
      setState({ saved: { agentId, draft }, unedited: draft });
    }
    confirmed = null;
    restarts ||= requiresRestart;
    return true;
  }

  async function saveAvatar(agentId: string): Promise<void> {
    const { avatar } = getState();
    if (!avatar) return;
    if (avatar === 'owner') await ports.removeAvatar(agentId);
    else await ports.setAvatar(agentId, avatar);
    if (isCurrent()) await ports.reconcile().catch(() => {});
  }

  /** A newer record, except for what the person has changed. */
  function take(agent: DesktopAgent): void {
    const { saved, unedited, values } = getState();
    const newer = shownAs(agent);
    if (!saved || signatureOf(newer.saved.draft) === signatureOf(saved.draft)) return;
    setState({ ...newer, values: withEdits(newer.values, { values, unedited }) });
  }

  /** All fields are sent, and nobody tells of those that another device has changed. */
  async function takeNewest(): Promise<void> {
    const { saved } = getState();
    const agent = saved && (await ports.getAgent(saved.agentId).catch(() => null));
    if (agent?.isEditable && agent.id === saved?.agentId && isCurrent()) take(agent);
  }

  function explain(error: unknown): void {
    const reason = errorMessage(error);
    if (reason === 'agent_projection_pending') {
      setState({ lock: 'unseen' });
      say('agents_save_projection_pending');
    } else if (controller.isUncertain()) {
      setState({ lock: 'uncertain' });
      say('agents_save_result_unknown');
    } else if (reason.startsWith('agent_validation_failed:')) {
      say(agentValidationMessageKey(reason, 'agents_save_failed'));
    } else {
      say('agents_save_failed');
    }
  }

  async function saveAll(draft: AgentWorkspaceDraft): Promise<void> {
    try {
      if (!(await saveConfiguration(draft))) return;
    } catch (error) {
      if (isCurrent()) explain(error);
      return;
    }
    setState({ lock: null });
    const agentId = getState().saved?.agentId ?? '';
    try {
      await saveAvatar(agentId);
    } catch {
      if (isCurrent()) say('agents_avatar_save_failed');
      return;
    }
    if (!isCurrent()) return;
    setState({ avatar: null });
    say(restarts ? 'agents_saved_restarting_conversations' : 'agents_saved', false);
    restarts = false;
    ports.onSaved(agentId);
  }

  return {
    ...readable(store),

    /** What the account has to choose from. */
    surround(around: FormSurroundings): void {
      const { values, unedited, saved } = getState();
      setState({ around });
      if (saved) return;
      // Right after the window has opened, machines and sessions are still coming in.
      const isBeginning =
        !(values.machineId && values.runtimeAdapter) &&
        PLACE.every((name) => values[name] === unedited[name]);
      const { displayName, description, systemPrompt } = values;
      const proposal = isBeginning ? newAgentValues(around) : unedited;
      const held = isBeginning ? { ...proposal, displayName, description, systemPrompt } : values;
      setState({
        values: withOnlyChoices(held, around),
        unedited: withOnlyChoices(proposal, around),
      });
    },

    /** Takes a newer record of the agent, unless one is being saved. */
    follow(agent: DesktopAgent): void {
      const { saved, busy, lock } = getState();
      if (saved?.agentId !== agent.id || busy === 'saving' || busy === 'deleting' || lock) return;
      take(agent);
    },

    /** Takes the values after something that the person did. */
    edit(edited: (values: AgentFormValues, around: FormSurroundings) => AgentFormValues): void {
      const { values, around, saved } = getState();
      if (!isEditable(getState()) || !isCurrent()) return;
      const next = edited(values, around);
      setState({ values: saved ? next : withOnlyChoices(next, around), message: null });
    },

    async chooseAvatar(): Promise<void> {
      if (!isEditable(getState()) || !isCurrent()) return;
      setState({ busy: 'picking', message: null });
      try {
        const avatar = await ports.pickAvatar();
        if (avatar && isCurrent()) setState({ avatar });
      } catch {
        if (isCurrent()) say('agents_avatar_save_failed');
      } finally {
        setState({ busy: null });
      }
    },

    /** `hasOwn`: the host holds a picture of the agent's own. */
    restoreOwnersAvatar(hasOwn: boolean): void {
      if (isEditable(getState())) setState({ avatar: hasOwn ? 'owner' : null, message: null });
    },

    /** One at a time. While a save is still to be seen, only that is asked for again. */
    async submit(): Promise<void> {
      const { busy, lock } = getState();
      if (busy || lock === 'uncertain' || !isCurrent()) return;
      setState({ busy: 'saving', message: null });
      if (!lock) {
        await takeNewest();
        const { values, around, saved } = getState();
        submitted = prepareDesktopAgentDraft(values, around, saved?.draft ?? null);
      }
      if (submitted) await saveAll(submitted);
      else say('agents_permission_update_required_message');
      setState({ busy: null });
    },

    /** Gives whether the agent is gone. */
    async remove(): Promise<boolean> {
      const { busy, saved } = getState();
      if (busy || !saved || !isCurrent()) return false;
      setState({ busy: 'deleting' });
      const isGone = await ports.deleteAgent(saved.agentId).then(
        () => true,
        // By another device, or by an earlier request whose answer was lost.
        (error) => isRefusal(error, 'NOT_FOUND'),
      );
      if (isGone && isCurrent()) ports.onDeleted(saved.agentId);
      setState({ busy: null });
      return isGone;
    },

    /** The values are again what the host holds. */
    discard(): void {
      setState(({ unedited }) => ({ values: unedited, avatar: null, message: null }));
    },

    start(): void {
      isOpen = true;
    },
    stop(): void {
      isOpen = false;
    },
  };
}
