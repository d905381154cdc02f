import { useLayoutEffect, useMemo } from 'react';
import { forgetAgent } from '@/agents/agentChanges';
import { useAccountId } from '@/agents/agentPorts';
import { desktopAgentProjects } from '@/agents/form/availablePlaces';
import { useStoredEdits } from '@/agents/form/storedEdits';
import { endingAgentSchedules } from '@/chat/ending/endingSchedules';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { desktopAgentPort } from '@/desktop/bridge/desktopAgentPort';
import { i18n } from '@/i18n/setup';
import { useListAnswer } from '@/model/account/listAnswers';
import type { Agent } from '@/model/agent/agent';
import { lastingModels } from '@/model/screen/lastingModels';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { alert } from '@/platform/dialogs';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { agentDraftOf } from '@/storage/documents/agentDrafts';
import { useModel } from '@/ui/useModel';
import { createDesktopAgentEditor, type DesktopAgentEditor } from './desktopAgentEditor';
import { pickDesktopAvatar } from './pickDesktopAvatar';

/** The callbacks are only called while the form is shown. */
interface EditorCallbacks {
  onSaved(agentId: string): void;
  onDeleted(): void;
}

interface Page extends EditorCallbacks {
  /** Names the agent in a message that appears after the person has left the form. */
  title: string;
}

const openEditor = lastingModels<DesktopAgentEditor, Page>();

/** If the person discards the edits before they leave, the form has removed them already. */
const always = () => true;

/**
 * The editor of a new or a stored agent. Newer versions of a stored agent are loaded into the form. A save goes on if
 * the person leaves the form. If they come back meanwhile, they see the same editor.
 */
export function useDesktopAgentEditor(
  agent: Agent | null,
  isGone: boolean,
  callbacks: EditorCallbacks,
) {
  const accountId = useAccountId();
  const agentId = agent?.id;
  const title = agent?.displayName ?? i18n.t('agents_create');
  // biome-ignore lint/correctness/useExhaustiveDependencies(agent): the editor follows newer versions by itself
  const [state, editor] = useModel(
    (inputs) =>
      openEditor(
        JSON.stringify([accountId, agentId]),
        (page, isShown) =>
          createDesktopAgentEditor(
            {
              ...desktopAgentPort,
              deleteAgent: endingAgentSchedules(desktopAgentPort),
              isSignedIn: whileSameAccount(),
              createOperationId: () => crypto.randomUUID(),
              pickAvatar: () => pickDesktopAvatar(),
              reconcile: async () => desktopAccountActions.reconcile(),
              async saveAgent(request) {
                const saved = await desktopAgentPort.saveAgent(request);
                // The picture is saved after this. If it can't be saved, the form must not offer to create the agent again.
                agentDraftOf(accountId, agentId).remove();
                return saved;
              },
              onSaved(savedId) {
                if (isShown()) page().onSaved(savedId);
              },
              onDeleted(deletedId) {
                forgetAgent(accountId, deletedId);
                if (isShown()) page().onDeleted();
              },
              onFailed(failure) {
                if (!isShown()) alert(page().title, i18n.t(failure));
              },
            },
            agent,
          ),
        inputs,
      ),
    [accountId, agentId],
    { inputs: { ...callbacks, title } },
  );
  useLayoutEffect(() => {
    if (agent) editor.follow(agent);
  }, [editor, agent]);
  useLayoutEffect(() => {
    if (isGone) editor.markDeleted();
  }, [editor, isGone]);
  const machines = useMachinesStore((store) => store.machines);
  const sessions = useSessionsStore((store) => store.sessions);
  const projects = useMemo(() => desktopAgentProjects(sessions), [sessions]);
  const areIncomplete = useListAnswer('machines', 'sessions') === 'awaited';
  useLayoutEffect(
    () => editor.form.setAvailable({ machines, projects, areIncomplete }),
    [editor, machines, projects, areIncomplete],
  );
  useStoredEdits(editor.form, { accountId, agentId, survivesLeaving: always });
  return [state, editor] as const;
}
