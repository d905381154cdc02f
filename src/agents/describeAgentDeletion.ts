import type { TFunction } from 'i18next';
import { describeOpenWork, readOpenWork } from '@/chat/ending/conversationEnd';
import type { Agent } from '@/model/agent/agent';
import { scheduleClient } from '@/schedules/scheduleClient';

/** Adds to the question about deleting an agent how many scheduled tasks are deleted too. */
export async function describeAgentDeletion(
  t: TFunction,
  { sessions }: Pick<Agent, 'sessions'>,
  text: string = t('agents_delete_confirm'),
): Promise<string> {
  const sessionIds = sessions.map(({ id }) => id);
  return describeOpenWork(t, await readOpenWork(sessionIds, scheduleClient), text);
}
