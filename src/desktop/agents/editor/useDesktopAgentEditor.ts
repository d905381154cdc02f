import { useLayoutEffect, useMemo } from 'react';
import { forgetAgent } from '@/agents/agentChanges';
import { useAccountId } from '@/agents/agentPorts';
import { desktopAgentProjects } from '@/agents/form/availablePlaces';
import { useStoredEdits } from '@/agents/form/storedEdits';
import { endingAgentSchedules } from '@/chat/ending/endingSchedules';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { desktopAgentPort } from '@/desktop/bridge/desktopAgentPort';
import { useListAnswer } from '@/model/account/listAnswers';
import type { Agent } from '@/model/agent/agent';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { useLatest } from '@/ui/useLatest';
import { useModel } from '@/ui/useModel';
import { createDesktopAgentEditor } from './desktopAgentEditor';
import { pickDesktopAvatar } from './pickDesktopAvatar';

interface EditorCallbacks {
  onSaved(agentId: string): void;
  onDeleted(): void;
}

/** The editor of a new or a stored agent. Newer versions of a stored agent are loaded into the form. */
export function useDesktopAgentEditor(
  agent: Agent | null,
  isGone: boolean,
  callbacks: EditorCallbacks,
) {
  const accountId = useAccountId();
  const latest = useLatest({ ...callbacks, accountId });
  // biome-ignore lint/correctness/useExhaustiveDependencies(agent): another agent gets a new page and editor
  const [state, editor] = useModel(
    () =>
      createDesktopAgentEditor(
        {
          ...desktopAgentPort,
          deleteAgent: endingAgentSchedules(desktopAgentPort),
          isSignedIn: whileSameAccount(),
          createOperationId: () => crypto.randomUUID(),
          pickAvatar: () => pickDesktopAvatar(),
          reconcile: async () => desktopAccountActions.reconcile(),
          onSaved: (agentId) => latest().onSaved(agentId),
          onDeleted(agentId) {
            forgetAgent(latest().accountId, agentId);
            latest().onDeleted();
          },
        },
        agent,
      ),
    [latest],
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
  useStoredEdits(editor.form, { accountId, agentId: agent?.id });
  return [state, editor] as const;
}
