import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useMemo } from 'react';
import type { Chat } from '@/chat/chat';
import { endAll } from '@/model/screen/whenever';
import { useChatStore } from '@/model/stores/chatStore';
import { isDictating } from '@/voice/dictation/transcriptRules';
import { createInstallPrompt } from './installPrompt';

/**
 * Handles the route's parameter `installAgent`. An embedded chat ignores it, since the route belongs to
 * the surrounding screen.
 */
export function useInstallPrompt(chat: Chat, enabled: boolean): void {
  const { installAgent } = useLocalSearchParams<{ installAgent?: string }>();
  const prompt = useMemo(
    () =>
      createInstallPrompt({
        write: chat.draft.setText,
        // Not `router.replace`, which would close this chat and open it again.
        dropParameter: () => router.setParams({ installAgent: undefined }),
      }),
    [chat],
  );

  useEffect(() => {
    if (!enabled || !installAgent) return;
    function update(): void {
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
    // Waits a moment, since a model may change in several steps.
    let timer = setTimeout(update);
    function updateSoon(): void {
      clearTimeout(timer);
      timer = setTimeout(update);
    }
    const sources = [chat, chat.voice, useChatStore];
    return endAll(
      () => clearTimeout(timer),
      ...sources.map(({ subscribe }) => subscribe(updateSoon)),
    );
  }, [chat, prompt, enabled, installAgent]);
}
