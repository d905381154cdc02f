import type { VoicePhase } from './voiceDraftState';

const normalize = (text: string) => text.replaceAll('\r\n', '\n').trim();

export const isVoiceComposerInputReadOnly = (phase: VoicePhase): boolean => phase === 'listening';

/** Whether the dictation may still change the composer's text. */
export const isDictating = (phase: VoicePhase): boolean =>
  phase === 'listening' || phase === 'refining';

/** Joins two texts without a space, since Chinese, the language of the recognition, has none. */
export const appendVoiceTranscript = (committed: string, interim: string): string =>
  normalize(committed) + normalize(interim);

/** Whether a line break has to separate the two texts: both have letters, and no white space stands between them. */
export const needsLineBreak = (text: string, next: string): boolean =>
  text.trim() !== '' && next.trim() !== '' && !/\s$/.test(text) && !/^\s/.test(next);

/** Adds dictated words to a draft, on a new line unless the draft ends with white space. */
export function mergeVoiceTranscriptIntoDraft(draft: string, transcript: string): string {
  const words = transcript.trim();
  if (!words) return draft;
  if (!draft.trim()) return words;
  return draft + (needsLineBreak(draft, words) ? '\n' : '') + words;
}

/**
 * The part of a transcript behind the words that were recognised earlier. The newer transcript may have corrected
 * these words, so the last ones that are in both decide where the new part begins.
 */
export function wordsBehind(earlier: string, transcript: string): string {
  const known = earlier.replace(/[\p{P}\s]+$/u, '');
  const sign = earlier.slice(known.length);
  let rest = transcript.slice(known.length);
  for (let begin = 0; begin < known.length; begin++) {
    const same = known.slice(begin);
    const at = transcript.lastIndexOf(same, known.length);
    if (at < 0) continue;
    rest = transcript.slice(at + same.length);
    break;
  }
  return rest.startsWith(sign) ? rest.slice(sign.length) : rest;
}

interface Refinement {
  baseDraft: string;
  transcript: string;
  refinedDraft: string;
  intent: string;
}

/** Returns the service's draft, unless the dictated words or the text before them are missing in it. */
export function finalizeVoiceDraft(refinement: Refinement): string {
  const { baseDraft, transcript, refinedDraft, intent } = refinement;
  const merged = mergeVoiceTranscriptIntoDraft(baseDraft, transcript);
  const base = normalize(baseDraft);
  const refined = normalize(refinedDraft);
  const words = normalize(transcript);
  if (!refined) return merged;

  const added = words !== '' && normalize(merged) !== base;
  const mayReplace = intent === 'edit' || intent === 'clarify';
  const lostWords = refined === base;
  const lostBase = base !== '' && refined === words && !mayReplace;
  return added && (lostWords || lostBase) ? merged : refinedDraft.trim();
}

/** Turns decibels into a level: 0 for -60 dB and less, 1 for 0 dB and more. */
export function voiceMeterToLevel(metering: unknown): number {
  if (typeof metering !== 'number' || Number.isNaN(metering)) return 0;
  return Math.min(1, Math.max(0, (metering + 60) / 60));
}
