import { useEffect } from 'react';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { type AgentWords, agentDraftOf } from '@/storage/documents/agentDrafts';
import { useLatest } from '@/ui/useLatest';
import type { AgentFormValues } from './agentDraft';

interface AgentEditing {
  getState(): { values: AgentFormValues; unedited: AgentFormValues };
  subscribe(listener: () => void): () => void;
}

const wordsOf = ({ displayName, description, systemPrompt }: AgentFormValues): AgentWords => ({
  displayName,
  description,
  systemPrompt,
});

/**
 * Keeps on this device what is written into a form, for as long as it is unsaved, and gives the end of
 * that. Whoever leaves the form has saved it or given it up, unless the sign-in has ended under it.
 */
export function keepWords(
  editing: AgentEditing,
  draft: ReturnType<typeof agentDraftOf>,
  isSignedIn: () => boolean,
): () => void {
  const end = editing.subscribe(() => {
    // A sign-out empties what the form is made of, and may have taken the draft away.
    if (!isSignedIn()) return;
    const { values, unedited } = editing.getState();
    const words = wordsOf(values);
    const before = wordsOf(unedited);
    const isChanged = (Object.keys(words) as (keyof AgentWords)[]).some(
      (name) => words[name] !== before[name],
    );
    if (isChanged) draft.save(words);
    else draft.remove();
  });
  return () => {
    end();
    if (isSignedIn()) draft.remove();
  };
}

/** `write` puts what was kept back into the form, once that is ready for it. */
export function useKeptWords(
  editing: AgentEditing,
  {
    accountId,
    agentId,
    isReady = true,
  }: { accountId: string; agentId?: string; isReady?: boolean },
  write: (words: AgentWords) => void,
): void {
  const latest = useLatest(write);
  useEffect(() => {
    if (!isReady || !accountId) return;
    const draft = agentDraftOf(accountId, agentId);
    const held = draft.get();
    if (held) latest()(held);
    return keepWords(editing, draft, whileSameAccount());
  }, [editing, accountId, agentId, isReady, latest]);
}
