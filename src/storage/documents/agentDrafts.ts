import { needed, record, text } from '@/model/read/fields';
import { accountDocument, withEntry, withoutEntry } from '@/storage/documents/accountDocument';

export interface AgentWords {
  displayName: string;
  description: string;
  systemPrompt: string;
}

/** Texts that the user has typed into the form of a named agent and not saved. */
export interface AgentDraft {
  words: AgentWords;
  /** The agent's texts before the user changed them. They tell which of the texts the user has changed. */
  unedited: AgentWords;
}

const readWords = record<AgentWords>({
  displayName: needed(text),
  description: needed(text),
  systemPrompt: needed(text),
});
const readDraft = record<AgentDraft>({ words: needed(readWords), unedited: needed(readWords) });

const drafts = accountDocument('vantorel:agentDrafts:v1', (value) => readDraft(value) ?? null);

export const hydrateAgentDraftStorage = drafts.hydrate;
export const clearAgentDraftAccount = drafts.clearAccount;

/** The draft of one agent. Without an id, the draft of a new agent. */
export function agentDraftOf(accountId: string, agentId = 'new') {
  return {
    get: (): AgentDraft | undefined => drafts.get()[accountId]?.[agentId],
    save: (draft: AgentDraft) =>
      drafts.update((document) => withEntry(document, accountId, agentId, draft)),
    remove: () => drafts.update((document) => withoutEntry(document, accountId, agentId)),
  };
}
