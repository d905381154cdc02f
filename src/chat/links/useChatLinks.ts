import { router } from 'expo-router';
import { useMemo } from 'react';
import type { Chat } from '@/chat/chat';
import { i18n } from '@/i18n/setup';
import { followRoomLink } from '@/rooms/followRoomLink';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { sessionAccountClient } from '@/sync/account/sessionAccountClient';
import { openWorkerSession } from './openWorkerSession';

/** What the phone does with the links of a conversation that lead to its own screens. */
export function useChatLinks(chat: Chat, showToast: (message: string) => void) {
  return useMemo(() => {
    let isOpening = false;
    return {
      async onSessionPress(workerId: string): Promise<void> {
        if (isOpening) return;
        isOpening = true;
        await openWorkerSession(workerId, {
          session: chat.getState().session,
          userId: chat.session.accountId,
          getSession: sessionAccountClient.getSession,
          persistSession: accountRuntime.persistSession,
          navigate(sessionId) {
            if (!chat.session.isSignedIn()) return;
            router.push({ pathname: '/(main)/chat/[sessionId]', params: { sessionId } });
          },
          onUnavailable: () => showToast(i18n.t('worker_session_unavailable')),
        });
        isOpening = false;
      },

      onLinkPress: followRoomLink,
    };
  }, [chat, showToast]);
}
