export interface VoiceChiefTranscript {
  id: string;
  role: 'user' | 'chief';
  text: string;
  final: boolean;
}

type TranscriptUpdate = Omit<VoiceChiefTranscript, 'id'> & { responseId?: string };

const MOST_ENTRIES = 80;

/** Adds a partial text to the speaker's unfinished entry. A final text replaces this entry. */
export function mergeVoiceChiefTranscript(
  list: readonly VoiceChiefTranscript[],
  { role, text, final, responseId }: TranscriptUpdate,
): VoiceChiefTranscript[] {
  const key = role === 'chief' ? `chief:${responseId || 'active'}` : 'user:active';
  const open = list.find((entry) => entry.id === key && !entry.final);
  const merged = final
    ? { id: `${key}:${Date.now()}`, role, text, final }
    : { id: key, role, text: (open?.text ?? '') + text, final };
  return (open ? list.map((entry) => (entry === open ? merged : entry)) : [...list, merged]).slice(
    -MOST_ENTRIES,
  );
}

export const normalizeVoiceChiefTranscriptDisplay = (text: string): string =>
  text
    .split(/[\r\n]/)
    .map((line) => line.trim())
    .filter(Boolean)
    .join('\n');
