import { createStore } from 'zustand/vanilla';
import { keepAgent } from '@/agents/agentChanges';
import type { AgentPorts } from '@/agents/agentPorts';
import { createAgentForm } from '@/agents/form/agentForm';
import { PHONE_FORM } from '@/agents/form/formRules';
import { keepUnsavedEdits } from '@/agents/form/storedEdits';
import { prepareSubmit, type SubmitQuestions } from '@/agents/form/submittedDraft';
import { agentValidationMessageKey } from '@/agents/saveMessages';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { isWithoutAnswer } from '@/model/failure/noAnswer';
import { readable } from '@/model/screen/screenModel';
import { until } from '@/model/screen/whenever';
import { useAuthStore } from '@/service/sign-in/authStore';
import { agentDraftOf } from '@/storage/documents/agentDrafts';
import { type AgentAvatarDraft, type AvatarQuestions, avatarChange } from './avatarChange';
import { createAgentOnce } from './createAgentOnce';
import { createSubmission, type SubmittingScreen } from './submission';

interface Screen extends SubmitQuestions, SubmittingScreen, AvatarQuestions {
  /** Not called if the person has left the form. */
  onCreated(agentId: string): void;
}

/** Creates one agent. Its picture is uploaded after the agent was created. */
export function createAgentCreation(ports: AgentPorts, screen: Screen) {
  const store = createStore(() => ({
    picture: null as AgentAvatarDraft | null,
    avatarBusy: false,
  }));
  const form = createAgentForm(PHONE_FORM);
  let isOpen = false;
  let isCreated = false;
  /** Whether a request has failed after the person had left the form. They may use the form for another agent then. */
  let hasFailedUnseen = false;
  const isCurrent = () => isOpen && ports.isSignedIn();
  const createAgent = createAgentOnce(ports.client, isCurrent);

  async function createAgentWithAvatar(draft: AgentWorkspaceDraft): Promise<void> {
    const agent = await createAgent(draft, !hasFailedUnseen).catch((error) => {
      hasFailedUnseen ||= !screen.isShown();
      throw error;
    });
    isCreated = true;
    form.showStored(agent, draft);
    const { picture } = store.getState();
    let { avatar } = agent;
    if (picture && ports.isSignedIn()) {
      try {
        avatar = await ports.client.setAgentAvatar(agent.id, picture, 'image/jpeg');
      } catch (error) {
        if (isCurrent()) screen.tellAvatarFailed(error);
      }
    }
    // Done even if this screen has closed, so that the list of agents shows the new one.
    if (ports.isSignedIn()) await keepAgent(ports, { ...agent, avatar });
    if (!isCurrent()) return;
    agentDraftOf(ports.accountId).remove();
    // The settings of the new agent show what the person has typed during the creation.
    keepUnsavedEdits(form, agentDraftOf(ports.accountId, agent.id));
    if (screen.isShown()) screen.onCreated(agent.id);
  }

  const submission = createSubmission({
    // The screen needs a moment to close after the creation. A press during that time must not
    // create another agent.
    isCurrent: () => isCurrent() && !isCreated,
    prepare: () => prepareSubmit(form.getState(), screen),
    needsTest: () => true,
    validate: ports.validate,
    fallbackKey: 'agents_create_failed',
    store: createAgentWithAvatar,
    // Without an answer, the service is out of reach, and not the agent's machine.
    describeFailure: (error) =>
      isWithoutAnswer(error) ? 'agents_create_failed' : agentValidationMessageKey(error),
    showsFailure: screen.isShown,
    tellFailed: (failure) => screen.tellFailed(failure, form.getState().values.displayName),
  });

  return {
    ...readable(store),
    form,
    submission,
    ...avatarChange(screen, {
      isCurrent,
      setBusy: (avatarBusy) => store.setState({ avatarBusy }),
      apply: (picture) => store.setState({ picture }),
    }),
    start(): void {
      isOpen = true;
    },
    stop(): void {
      isOpen = false;
    },
    /**
     * A running creation goes on if the person leaves the form. If it fails, the form waits for the person with its
     * picture, and still knows which agent it has sent.
     */
    leave: () =>
      submission.leave()?.then(() => until(useAuthStore, () => isCreated || !ports.isSignedIn())),
  };
}

export type AgentCreation = ReturnType<typeof createAgentCreation>;
