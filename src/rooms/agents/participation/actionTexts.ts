/*
 * Supplies the wording around actions on the user's own agent: the question before each one and
 * the message after a failed stop. Questions come back already translated, whereas failures come
 * back as message keys for the caller to translate.
 */
import type { TFunction } from 'i18next';
import { describeOpenWork, type OpenWork } from '@/chat/ending/conversationEnd';
import type { PlainMessageKey } from '@/i18n/keys';
import { errorMessage } from '@/model/failure/errorMessage';
import { joinFacts } from '@/model/text/joinFacts';
import { ownValue } from '@/model/value/ownValue';
import { nameFirst } from '@/ui/text/nameFirst';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';

export type ParticipationAction = 'stop' | 'restart' | 'remove';

interface Question {
  title: string;
  body?: string;
  confirmLabel: string;
  destructive: boolean;
}

/** What the question before an action names. */
export interface AskedAgent extends Pick<RoomAgentSnapshot, 'agent' | 'room'> {
  /** What the action ends besides the agent's conversation. */
  openWork: OpenWork;
}

/** The texts of the dialog that asks for confirmation before an action on the user's own agent. */
export function agentConfirmation(
  action: ParticipationAction,
  { agent, room, openWork }: AskedAgent,
  t: TFunction,
): Question {
  const { displayName: name } = agent;
  switch (action) {
    // The title is given no name, so the body begins with both agent and room. The other two
    // questions name the agent in the title and only the room in the body.
    case 'stop':
      return {
        title: t('agent_task_stop_confirm_title'),
        body: nameFirst(joinFacts(name, room.name), t('agent_task_stop_confirm')),
        confirmLabel: t('agent_task_stop_action'),
        destructive: true,
      };
    // The only question not marked destructive. Like the removal, it also describes the open work
    // that would end.
    case 'restart':
      return {
        title: t('session_restart_confirm_title', { agent: name }),
        body: nameFirst(room.name, describeOpenWork(t, openWork, t('session_restart_confirm'))),
        confirmLabel: t('session_restart_confirm_action'),
        destructive: false,
      };
    case 'remove':
      return {
        title: t('spaces_agent_remove_confirm_title', { name }),
        body: nameFirst(room.name, describeOpenWork(t, openWork)),
        confirmLabel: t('agent_participation_leave_short'),
        destructive: true,
      };
  }
}

/**
 * The keys are the messages of errors, such as those thrown by stopAgentRun.
 */
export const AGENT_ACTION_FAILURES: Readonly<Record<string, PlainMessageKey>> = {
  room_agent_session_running: 'session_restart_running',
  room_agent_machine_offline: 'session_restart_offline',
  room_agent_no_active_task: 'agent_task_stop_not_running',
  agent_stop_failed: 'agent_task_stop_failed',
  room_agent_projection_pending: 'room_agent_projection_pending',
};

/**
 * An error with the message 'room_agent_no_active_task' gives 'agent_task_stop_not_running'. A
 * message that isn't in the table gives the general 'agent_task_stop_failed'.
 */
export const stopFailure = (error: unknown): PlainMessageKey =>
  ownValue(AGENT_ACTION_FAILURES, errorMessage(error)) ?? 'agent_task_stop_failed';
