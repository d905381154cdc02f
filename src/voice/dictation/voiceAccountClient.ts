import { orElse, record, text, textOrEmpty } from '@/model/read/fields';
import { type ChangeAccount, changeAccount } from '@/service/http/httpClient';
import { mergeVoiceTranscriptIntoDraft } from './transcriptRules';
import type { VoiceDraftResult } from './voiceDraftState';

interface Dictated {
  sessionId: string;
  currentDraft: string;
}

const readResult = record<VoiceDraftResult>({
  transcript: textOrEmpty,
  draft: textOrEmpty,
  intent: orElse(text, 'append'),
  model: textOrEmpty,
});

/** Adds the recognised words to the draft without asking the service to refine them. */
export const localVoiceDraft = (draft: string, transcript: string): VoiceDraftResult => ({
  transcript,
  draft: mergeVoiceTranscriptIntoDraft(draft, transcript),
  intent: draft.trim() ? 'append' : 'new',
  model: 'client-transcript',
});

export type VoiceAccountClient = ReturnType<typeof createVoiceAccountClient>;

export function createVoiceAccountClient(change: ChangeAccount) {
  /** The service stores nothing, so a lost answer only means that there is no draft. */
  const ask = async (name: 'POST /voice/finalize-text' | 'POST /voice/draft', body: object) =>
    readResult(await change((send) => send(name, {}, body), 'repeatable'));

  return {
    /** Never rejects. If the answer is missing or blank, the words are not refined. */
    async finalizeText(
      body: Dictated & { transcript: string; cleanup: boolean },
    ): Promise<VoiceDraftResult> {
      const refined = await ask('POST /voice/finalize-text', body).catch(() => undefined);
      return refined?.draft.trim() ? refined : localVoiceDraft(body.currentDraft, body.transcript);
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
