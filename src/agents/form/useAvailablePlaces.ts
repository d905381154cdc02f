import { useLayoutEffect } from 'react';
import { useListAnswer } from '@/model/account/listAnswers';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useVisibleProjectRecords } from '@/projects/useVisibleProjectRecords';
import type { AgentForm } from './agentForm';
import { getAgentWorkspaceProjects } from './availablePlaces';

/** Passes the account's current machines and projects to a form. */
export function useAvailablePlaces(form: AgentForm): void {
  const machines = useMachinesStore((state) => state.machines);
  const sessions = useSessionsStore((state) => state.sessions);
  const records = useVisibleProjectRecords();
  const areIncomplete = useListAnswer('machines', 'projects', 'sessions') === 'awaited';
  useLayoutEffect(() => {
    const projects = getAgentWorkspaceProjects(sessions, records);
    form.setAvailable({ machines, projects, areIncomplete });
  }, [form, machines, sessions, records, areIncomplete]);
}
