import { reportLog } from '@/service/logReporter';
import { useAuthStore } from '@/service/sign-in/authStore';
import { getProfile } from '@/service/sign-in/profile';
import { openRelaySocket } from '@/sync/relay/connection/relaySocket';
import { subscribeVoiceInputInterruption } from '@/voice/voiceInputInterruption';
import { voiceAccountClient } from './voiceAccountClient';
import type { VoiceDraftPorts } from './voiceDraft';

/** The ports of a dictation that need neither a microphone nor an answer from the person. */
export const accountDictationPorts = {
  accountId: () => useAuthStore.getState().user?.id,
  openSocket: openRelaySocket,
  getToken: () => useAuthStore.getState().token,
  checkSignIn: () => getProfile().catch(() => {}),
  log: (entry) => reportLog({ ...entry, userId: useAuthStore.getState().user?.id }),
  subscribeInterruption: subscribeVoiceInputInterruption,
  // A dictation may continue after its screen has closed, but never for another account.
  subscribeAccount: (listener) =>
    useAuthStore.subscribe(({ user }, before) => {
      if (user?.id !== before.user?.id) listener();
    }),
  client: voiceAccountClient,
} satisfies Partial<VoiceDraftPorts>;
