import { orElse, record, text, textOrEmpty } from '@/model/read/fields';
import { type ChangeAccount, changeAccount } from '@/service/http/httpClient';

interface Dictated {
  sessionId: string;
  currentDraft: string;
}

interface VoiceDraftResult {
  /** The dictated text alone. */
  transcript: string;
  /** The whole text that the composer is to show. */
  draft: string;
  /** "new", "append", "edit" or "clarify". */
  intent: string;
}

const readResult = record<VoiceDraftResult>({
  transcript: textOrEmpty,
  draft: textOrEmpty,
  intent: orElse(text, 'append'),
});

export type VoiceAccountClient = ReturnType<typeof createVoiceAccountClient>;

export function createVoiceAccountClient(change: ChangeAccount) {
  /** The service stores nothing, so a lost answer only means that there is no draft. */
  const ask = async (name: 'POST /voice/finalize-text' | 'POST /voice/draft', body: object) =>
    readResult(await change((send) => send(name, {}, body), 'repeatable'));

  return {
    /** Returns the refined draft. Never rejects: if the answer is missing, the result is empty. */
    async finalizeText(body: Dictated & { transcript: string; cleanup: boolean }): Promise<string> {
      const refined = await ask('POST /voice/finalize-text', body).catch(() => undefined);
      return refined?.draft ?? '';
    },

    async createDraft(
      body: Dictated & { audioBase64: string; audioMimeType: string },
    ): Promise<VoiceDraftResult> {
      const result = await ask('POST /voice/draft', body);
      if (!result) throw new Error('The answer to a voice clip is unreadable');
      return result;
    },
  };
}

export const voiceAccountClient = createVoiceAccountClient(changeAccount);
