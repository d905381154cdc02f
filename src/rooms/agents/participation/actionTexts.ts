import type { TFunction } from 'i18next';
import { describeOpenWork, type OpenWork } from '@/chat/ending/conversationEnd';
import type { PlainMessageKey } from '@/i18n/keys';
import { errorMessage } from '@/model/failure/errorMessage';
import { ownValue } from '@/model/value/ownValue';

export type ParticipationAction = 'stop' | 'restart' | 'remove';

interface Question {
  title: string;
  body?: string;
  confirmLabel: string;
  destructive: boolean;
}

/** The texts of the dialog that asks for confirmation before an action on the user's own agent. */
export function agentConfirmation(
  action: ParticipationAction,
  agent: string,
  openWork: OpenWork,
  t: TFunction,
): Question {
  switch (action) {
    case 'stop':
      return {
        title: t('agent_task_stop_confirm_title'),
        body: t('agent_task_stop_confirm'),
        confirmLabel: t('agent_task_stop_action'),
        destructive: true,
      };
    case 'restart':
      return {
        title: t('session_restart_confirm_title', { agent }),
        body: describeOpenWork(t, openWork, t('session_restart_confirm')),
        confirmLabel: t('session_restart_confirm_action'),
        destructive: false,
      };
    case 'remove':
      return {
        title: t('spaces_agent_remove_confirm_title', { name: agent }),
        body: describeOpenWork(t, openWork),
        confirmLabel: t('agent_participation_leave_short'),
        destructive: true,
      };
  }
}

export const AGENT_ACTION_FAILURES: Readonly<Record<string, PlainMessageKey>> = {
  room_agent_session_running: 'session_restart_running',
  room_agent_machine_offline: 'session_restart_offline',
  room_agent_no_active_task: 'agent_task_stop_not_running',
  agent_stop_failed: 'agent_task_stop_failed',
  room_agent_projection_pending: 'room_agent_projection_pending',
};

export const stopFailure = (error: unknown): PlainMessageKey =>
  ownValue(AGENT_ACTION_FAILURES, errorMessage(error)) ?? 'agent_task_stop_failed';
