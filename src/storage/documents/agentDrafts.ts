import { needed, record, text } from '@/model/read/fields';
import { accountDocument, withEntry, withoutEntry } from '@/storage/documents/accountDocument';

/** What somebody has written into the form of an agent and not saved. */
export interface AgentWords {
  displayName: string;
  description: string;
  systemPrompt: string;
}

const readWords = record<AgentWords>({
  displayName: needed(text),
  description: needed(text),
  systemPrompt: needed(text),
});

const drafts = accountDocument('vantorel:agentDrafts:v1', (value) => readWords(value) ?? null);

export const hydrateAgentDraftStorage = drafts.hydrate;
export const clearAllAgentDrafts = drafts.clear;
export const clearAgentDraftAccount = drafts.clearAccount;

/** The draft of one agent; without an id, of the one that is being made. */
export function agentDraftOf(accountId: string, agentId = 'new') {
  return {
    get: (): AgentWords | undefined => drafts.get()[accountId]?.[agentId],
    save: (words: AgentWords) =>
      drafts.update((document) => withEntry(document, accountId, agentId, words)),
    remove: () => drafts.update((document) => withoutEntry(document, accountId, agentId)),
  };
}
