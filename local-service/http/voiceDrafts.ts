import type { FastifyInstance } from 'fastify';
import { HttpError } from '../errors';
import type { ServiceState } from '../state/state';
import { DICTATED } from '../voice/speechRecognition';

interface Dictation {
  currentDraft?: string;
  transcript?: string;
  cleanup?: boolean;
  audioBase64?: string;
}

/**
 * Adds dictated text to a draft. With `cleanup`, "嗯" at the beginning of the dictated text is removed, and a
 * full stop is added at its end.
 */
function draftOf(currentDraft: string, transcript: string, cleanup: boolean) {
  const words = cleanup
    ? `${transcript.replace(/^嗯，(?=.)/, '').replace(/[，。]$/, '')}。`
    : transcript;
  // The dictated text begins on a new line.
  const before = currentDraft.trim() ? currentDraft.replace(/(?<=\S)$/, '\n') : '';
  return { transcript, draft: before + words, intent: before ? 'append' : 'new', model: 'local' };
}

export function voiceDraftRoutes(app: FastifyInstance, { accounts }: ServiceState): void {
  app.post<{ Body: Dictation }>('/voice/finalize-text', ({ headers, body }) => {
    accounts.authenticate(headers.authorization);
    if (!body.transcript?.trim()) throw new HttpError(400, 'transcript_required');
    return draftOf(body.currentDraft ?? '', body.transcript, body.cleanup !== false);
  });

  app.post<{ Body: Dictation }>('/voice/draft', ({ headers, body }) => {
    accounts.authenticate(headers.authorization);
    const clip = Buffer.from(body.audioBase64 ?? '', 'base64');
    // Every MP4 recording contains these two names.
    const isRecording = clip.toString('latin1', 4, 8) === 'ftyp' && clip.includes('mdat');
    if (!isRecording) throw new HttpError(400, 'audio_unreadable');
    return draftOf(body.currentDraft ?? '', DICTATED, true);
  });
}
