import { createStore } from 'zustand/vanilla';
import { deleteAgentWorkspace, keepAgent } from '@/agents/agentChanges';
import { agentLoader } from '@/agents/agentLoader';
import type { AgentPorts } from '@/agents/agentPorts';
import {
  agentWorkspaceRequiresConversationRestart,
  agentWorkspaceRequiresValidation,
  draftOfValues,
} from '@/agents/form/agentDraft';
import { createAgentForm } from '@/agents/form/agentForm';
import { PHONE_FORM } from '@/agents/form/formRules';
import { keepUnsavedEdits } from '@/agents/form/storedEdits';
import { prepareSubmit, type SubmitQuestions } from '@/agents/form/submittedDraft';
import { hasUnsavedChanges } from '@/agents/form/unsavedChanges';
import { SETTINGS_UNREAD, savedMessageKey, saveFailureKey } from '@/agents/saveMessages';
import type { PlainMessageKey } from '@/i18n/keys';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { readable } from '@/model/screen/screenModel';
import { agentDraftOf } from '@/storage/documents/agentDrafts';
import { isAgentAccountNotFound } from '@/sync/account/clients/agentAccountClient';
import { type AgentAvatarDraft, type AvatarQuestions, avatarChange } from './avatarChange';
import { saveAgentSettings } from './saveAgentSettings';
import { createSubmission, type SubmittingScreen } from './submission';

interface AgentEditorState {
  /** The last known version of the agent; null if it is unknown or was deleted. */
  agent: Agent | null;
  loadFailed: boolean;
  /** Whether another device has deleted the agent. A form with unsaved text then stays open. */
  isGone: boolean;
  deleting: boolean;
  avatarBusy: boolean;
}

interface Screen extends SubmitQuestions, SubmittingScreen, AvatarQuestions {
  onSaved(message: ReturnType<typeof savedMessageKey>): void;
  onDeleted(): void;
  tellDeleteFailed(error: unknown): void;
}

const canSave = ({ agent, isGone }: AgentEditorState): boolean => !!agent?.isEditable && !isGone;

/** The model of an agent's settings: loads, changes and deletes the agent. */
export function createAgentEditorModel(ports: AgentPorts, agentId: string, screen: Screen) {
  const { client } = ports;
  const store = createStore<AgentEditorState>()(() => ({
    agent: null,
    loadFailed: false,
    isGone: false,
    deleting: false,
    avatarBusy: false,
  }));
  const { getState, setState } = store;
  const form = createAgentForm(PHONE_FORM);
  let isOpen = false;
  const isCurrent = () => isOpen && ports.isSignedIn();
  /** The version of the agent to which the submitted draft adds the person's edits. */
  let edited: Agent | undefined;

  function show(agent: Agent, saved?: AgentWorkspaceDraft): void {
    form.showStored(agent, saved);
    setState({ agent, loadFailed: false, isGone: false });
  }

  const loader = agentLoader(ports, agentId, {
    isCurrent,
    show,
    fail(isGone) {
      // If the agent was deleted, the form closes too, unless it has unsaved text.
      const isShown = !isGone || hasUnsavedChanges(form.getState());
      setState({ loadFailed: true, ...(isGone && { isGone }), ...(!isShown && { agent: null }) });
    },
  });

  const tellFailed = (failure: PlainMessageKey) =>
    screen.tellFailed(failure, getState().agent?.displayName ?? '');

  /**
   * Handles the failure of a change. If the agent was deleted, the screen shows the deletion instead of
   * the failure. Any other failure is thrown again.
   */
  async function unlessDeleted(failure: unknown): Promise<undefined> {
    if (isAgentAccountNotFound(failure)) await loader.load();
    if (!getState().isGone) throw failure;
    if (!screen.isShown()) tellFailed('failure_gone');
  }

  /** Shows and stores a change that the service has accepted, even if this screen has closed. */
  async function accept(agent: Agent, saved?: AgentWorkspaceDraft): Promise<void> {
    if (!ports.isSignedIn()) return;
    loader.invalidate();
    show(agent, saved);
    await keepAgent(ports, agent);
  }

  async function save(draft: AgentWorkspaceDraft): Promise<void> {
    if (!edited) return;
    const restarts = agentWorkspaceRequiresConversationRestart(edited, draft);
    const saved = await saveAgentSettings(client, edited, draft).catch(unlessDeleted);
    if (!saved) return;
    await accept(saved, draft);
    if (!isCurrent()) return;
    // If the person has typed more during the save, and has left, they find this text when they come back.
    keepUnsavedEdits(form, agentDraftOf(ports.accountId, agentId));
    screen.onSaved(savedMessageKey(restarts));
  }

  async function storeAvatar(picture: AgentAvatarDraft | null): Promise<void> {
    const store = async () => {
      if (picture) return client.setAgentAvatar(agentId, picture, 'image/jpeg');
      await client.removeAgentAvatar(agentId);
      return null;
    };
    const avatar = await store().catch(unlessDeleted);
    const { agent } = getState();
    if (agent && avatar !== undefined) await accept({ ...agent, avatar });
  }

  const submission = createSubmission({
    isCurrent: () => isCurrent() && canSave(getState()),
    async prepare() {
      const newest = client.getAgent(agentId).catch(unlessDeleted);
      edited = await newest.catch(() => {
        throw new Error(SETTINGS_UNREAD);
      });
      if (edited) {
        loader.invalidate();
        show(edited);
      }
      return canSave(getState()) ? prepareSubmit(form.getState(), screen) : null;
    },
    needsTest(draft) {
      const { agent } = getState();
      return !agent || agentWorkspaceRequiresValidation(draftOfValues(agent), draft);
    },
    validate: ports.validate,
    fallbackKey: 'agents_save_failed',
    store: save,
    describeFailure: saveFailureKey,
    showsFailure: (isDialogOpen) => isDialogOpen && screen.isShown(),
    tellFailed,
  });

  return {
    ...readable(store),
    form,
    submission,
    ...avatarChange(screen, {
      // A failure is also told if the person has left the form meanwhile.
      isCurrent: ports.isSignedIn,
      setBusy: (avatarBusy) => setState({ avatarBusy }),
      apply: storeAvatar,
    }),

    async retry(): Promise<void> {
      setState({ loadFailed: false });
      await loader.load();
    },

    /** Also works after the screen has closed, because the person may confirm the deletion only then. */
    async remove(): Promise<void> {
      const { agent, deleting } = getState();
      if (!agent || deleting || submission.getState().busy || !ports.isSignedIn()) return;
      setState({ deleting: true });
      const failure = await deleteAgentWorkspace(ports, agent).then(
        () => null,
        (error: unknown) => ({ error }),
      );
      setState({ deleting: false });
      if (!ports.isSignedIn()) return;
      if (failure) screen.tellDeleteFailed(failure.error);
      else if (isOpen) screen.onDeleted();
    },

    async start(): Promise<void> {
      isOpen = true;
      await Promise.all([loader.showLocal(), loader.load()]);
    },
    stop(): void {
      isOpen = false;
    },
    /** A running save goes on if the person leaves the form. */
    leave: submission.leave,
  };
}

export type AgentEditorModel = ReturnType<typeof createAgentEditorModel>;
