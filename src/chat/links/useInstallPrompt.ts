import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useMemo } from 'react';
import type { Chat } from '@/chat/chat';
import { endAll } from '@/model/screen/whenever';
import { useChatStore } from '@/model/stores/chatStore';
import { isDictating } from '@/voice/dictation/transcriptRules';
import { createInstallPrompt } from './installPrompt';

/** Answers the route's `installAgent`. Not in an embedded chat, whose route is another's. */
export function useInstallPrompt(chat: Chat, enabled: boolean): void {
  const { installAgent } = useLocalSearchParams<{ installAgent?: string }>();
  const prompt = useMemo(
    () =>
      createInstallPrompt({
        write: chat.draft.setText,
        // Replacing the route would close this chat, and open it anew.
        dropParameter: () => router.setParams({ installAgent: undefined }),
      }),
    [chat],
  );

  useEffect(() => {
    if (!enabled || !installAgent) return;
    function look(): void {
      const { session, readOnly } = chat.getState();
      const { text, attachments } = chat.draft.contents();
      prompt({
        installAgent,
        session,
        readOnly,
        isDictating: isDictating(chat.voice.getState().phase),
        hasDraft: !!text || attachments.length > 0,
        conversation: useChatStore.getState(),
      });
    }
    // Not at once: a model that changes in several steps is to be seen after its last.
    let timer = setTimeout(look);
    function lookSoon(): void {
      clearTimeout(timer);
      timer = setTimeout(look);
    }
    const sources = [chat, chat.voice, useChatStore];
    return endAll(
      () => clearTimeout(timer),
      ...sources.map(({ subscribe }) => subscribe(lookSoon)),
    );
  }, [chat, prompt, enabled, installAgent]);
}
