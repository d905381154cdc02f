import { router, useNavigation } from 'expo-router';
import { useMemo } from 'react';
import type { Chat } from '@/chat/chat';
import { i18n } from '@/i18n/setup';
import type { Session } from '@/model/session/session';
import { sessionById } from '@/model/stores/sessionsStore';
import { followRoomLink } from '@/rooms/followRoomLink';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import { openWorkerSession } from './openWorkerSession';

/** Where the links of a conversation lead on this surface. */
interface ChatLinkTargets {
  getSession(sessionId: string): Promise<Session>;
  openWorker(worker: Session): void;
  /** Returns false if the link is not one of the app's own. */
  onLinkPress(url: string): boolean;
}

export const openChatRoute = ({ id }: Pick<Session, 'id'>): void =>
  router.push({ pathname: '/(main)/chat/[sessionId]', params: { sessionId: id } });

const onPhone: ChatLinkTargets = {
  getSession: sessionAccountClient.getSession,
  openWorker: openChatRoute,
  onLinkPress: followRoomLink,
};

/** Handles the links of a conversation that lead to the app's own screens. */
export function useChatLinks(
  chat: Chat,
  showToast: (message: string) => void,
  targets: ChatLinkTargets = onPhone,
) {
  const navigation = useNavigation();
  return useMemo(() => {
    // The worker is not opened if the person has opened another screen meanwhile.
    const isWaiting = () => chat.session.isSignedIn() && navigation.isFocused();
    let isOpening = false;
    return {
      async onSessionPress(workerId: string): Promise<void> {
        if (isOpening) return;
        isOpening = true;
        await openWorkerSession(workerId, {
          session: chat.getState().session,
          userId: chat.session.accountId,
          // A listed session opens without a network too.
          getSession: async (id) => sessionById(id) ?? targets.getSession(id),
          persistSession: accountRuntime.persistSession,
          open: (worker) => isWaiting() && targets.openWorker(worker),
          onUnavailable: () => showToast(i18n.t('worker_session_unavailable')),
        });
        isOpening = false;
      },

      onLinkPress: targets.onLinkPress,
    };
  }, [chat, showToast, targets, navigation]);
}
