import { needed, record, text } from '@/model/read/fields';
import { accountDocument, type DocumentEntry } from '@/storage/documents/accountDocument';

export interface AgentWords {
  displayName: string;
  description: string;
  systemPrompt: string;
}

/** Texts that the user has typed into the form of a named agent and not saved. */
export interface AgentDraft {
  words: AgentWords;
  /**
   * The agent's texts before the user changed them. They tell which of the texts the user has changed. Missing in
   * a draft that an earlier version of the app has stored.
   */
  unedited?: AgentWords;
}

const readWords = record<AgentWords>({
  displayName: needed(text),
  description: needed(text),
  systemPrompt: needed(text),
});
const readDraft = record<AgentDraft>({ words: needed(readWords), unedited: readWords });

/**
 * A stored draft has the texts twice: in `words`, and as fields of its own. An earlier version of the app reads and
 * writes only these fields, and the user may go back to that version.
 */
type StoredDraft = AgentDraft & AgentWords;

const toStore = (draft: AgentDraft): StoredDraft => ({ ...draft.words, ...draft });

function parseDraft(value: unknown): StoredDraft | null {
  const words = readWords(value);
  const draft = readDraft(value) ?? (words && { words });
  return draft ? toStore(draft) : null;
}

const drafts = accountDocument('vantorel:agentDrafts:v1', parseDraft);

export const hydrateAgentDraftStorage = drafts.hydrate;
export const clearAgentDraftAccount = drafts.clearAccount;
export const hasAgentDrafts = drafts.hasAccount;

/** The draft of one agent. Without an id, the draft of a new agent. */
export function agentDraftOf(accountId: string, agentId = 'new'): DocumentEntry<AgentDraft> {
  const entry = drafts.entry(accountId, agentId);
  return { ...entry, save: (draft) => entry.save(toStore(draft)) };
}
