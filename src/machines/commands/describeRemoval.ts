import type { TFunction } from 'i18next';
import { hasUnsentMessages } from '@/chat/ending/hasUnsentMessages';
import { useSessionsStore } from '@/model/stores/sessionsStore';

/**
 * What the question before a machine's removal names. Conversations of a removed machine are in no list, and neither are
 * the drafts and waiting messages in them.
 */
export function describeRemoval(t: TFunction, machineId: string): string {
  const { sessions } = useSessionsStore.getState();
  const hidesUnsent = sessions.some(
    (session) => session.machineId === machineId && hasUnsentMessages(session.id),
  );
  const consequences = t('unbind_machine_owner_confirm');
  return hidesUnsent ? `${consequences}\n${t('unbind_machine_hides_unsent')}` : consequences;
}
