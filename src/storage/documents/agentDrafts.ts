import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { parseManagedAgentPermissionPolicy } from '@/model/agent/permissionPolicy';
import { needed, nullable, oneOf, record, text } from '@/model/read/fields';
import { readWholeManagerConfig } from '@/model/read/readAgent';
import { accountDocument, type DocumentEntry } from '@/storage/documents/accountDocument';

type AgentWords = Pick<AgentWorkspaceDraft, 'displayName' | 'description' | 'systemPrompt'>;

/** The values of an agent's form. Earlier versions of the app have stored only the texts. */
export type AgentDraftValues = AgentWords &
  Partial<Omit<AgentWorkspaceDraft, 'permissionConfirmation'>>;

/** What the user has changed in the form of a named agent and not saved. */
export interface AgentDraft {
  words: AgentDraftValues;
  /**
   * The values before the user changed them. They tell which of the values the user has changed. Missing in a draft
   * that an earlier version of the app has stored.
   */
  unedited?: AgentDraftValues;
}

const readWords = record<AgentWords>({
  displayName: needed(text),
  description: needed(text),
  systemPrompt: needed(text),
});
const readValues = record<AgentDraftValues>({
  displayName: needed(text),
  description: needed(text),
  systemPrompt: needed(text),
  machineId: text,
  runtimeAdapter: nullable(text),
  workDir: text,
  modelId: nullable(text),
  sessionMode: oneOf('standard', 'manager'),
  managerConfig: nullable(readWholeManagerConfig),
  permissionPolicy: (value) => parseManagedAgentPermissionPolicy(value) ?? undefined,
});
const readDraft = record<AgentDraft>({ words: needed(readValues), unedited: readValues });

/**
 * A stored draft has the texts twice: in `words`, and as fields of its own. An earlier version of the app reads and
 * writes only these fields, and the user may go back to that version.
 */
type StoredDraft = AgentDraft & AgentWords;

const toStore = (draft: AgentDraft): StoredDraft => {
  const { displayName, description, systemPrompt } = draft.words;
  return { displayName, description, systemPrompt, ...draft };
};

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
