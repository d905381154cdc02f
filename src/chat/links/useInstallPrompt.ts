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
        send: ({ textOverride: text }) =>
          chat.sender.handleSend({
            besideDraft: { text, attachments: [] },
            bypassVoicePhaseGuard: true,
          }),
        // Replacing the route would close this chat while it still asks for the consent to send.
        dropParameter: () => router.setParams({ installAgent: undefined }),
      }),
    [chat],
  );

  useEffect(() => {
    if (!enabled || !installAgent) return;
    function look(): void {
      const { session, machine, readOnly, relayState } = chat.getState();
      prompt({
        ...{ installAgent, session, readOnly },
        // A link may start the app, and then the relay is there before the list of machines.
        isConnected: relayState === 'connected' && !!machine,
        isBusy:
          chat.sender.getState().isBusy ||
          chat.uploads.getState().isUploading ||
          isDictating(chat.voice.getState().phase),
        conversation: useChatStore.getState(),
      });
    }
    // Not at once: a model that changes in several steps is to be seen after its last.
    let timer = setTimeout(look);
    function lookSoon(): void {
      clearTimeout(timer);
      timer = setTimeout(look);
    }
    const sources = [chat, chat.sender, chat.uploads, chat.voice, useChatStore];
    return endAll(
      () => clearTimeout(timer),
      ...sources.map(({ subscribe }) => subscribe(lookSoon)),
    );
  }, [chat, prompt, enabled, installAgent]);
}
