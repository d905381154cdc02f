import { orElse, record, text, textOrEmpty } from '@/model/read/fields';
import { jsonRequest } from '@/service/http/apiRequests';
import { type ApiCall, authApi } from '@/service/http/httpClient';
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

export function createVoiceAccountClient(call: ApiCall) {
  const post = async (path: string, body: object) =>
    readResult(await call(path, jsonRequest('POST', body)));

  return {
    /** Never rejects. If the answer is missing or blank, the words are not refined. */
    async finalizeText(
      body: Dictated & { transcript: string; cleanup: boolean },
    ): Promise<VoiceDraftResult> {
      const refined = await post('/voice/finalize-text', body).catch(() => undefined);
      return refined?.draft.trim() ? refined : localVoiceDraft(body.currentDraft, body.transcript);
    },

    async createDraft(
      body: Dictated & { audioBase64: string; audioMimeType: string },
    ): Promise<VoiceDraftResult> {
      const result = await post('/voice/draft', body);
      if (!result) throw new Error('The answer to a voice clip is unreadable');
      return result;
    },
  };
}

export const voiceAccountClient = createVoiceAccountClient(authApi);
