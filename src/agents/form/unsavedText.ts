import { useEffect } from 'react';
import { deepEqual } from '@/model/value/deepEqual';
import { keepEdits } from '@/model/value/keepEdits';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { type AgentWords, agentDraftOf } from '@/storage/documents/agentDrafts';
import type { AgentFormValues } from './agentDraft';
import type { AgentForm } from './agentForm';

const wordsOf = ({ displayName, description, systemPrompt }: AgentFormValues): AgentWords => ({
  displayName,
  description,
  systemPrompt,
});

/**
 * Restores unsaved text in a form, and stores what is typed from now on, until the returned function is
 * called. Leaving the form deletes the stored text, because the person has saved or discarded it. If the
 * form closes because the person was signed out, the text is kept.
 */
export function keepUnsavedText(
  form: AgentForm,
  draft: ReturnType<typeof agentDraftOf>,
  isSignedIn: () => boolean,
): () => void {
  const kept = draft.get();
  const end = form.subscribe(() => {
    // A sign-out empties the form. Its empty values must not be stored.
    if (!isSignedIn()) return;
    const state = form.getState();
    const [words, unedited] = [wordsOf(state.values), wordsOf(state.unedited)];
    if (deepEqual(words, unedited)) draft.remove();
    else draft.save({ words, unedited });
  });
  if (kept) {
    // Another device may have changed the agent since. Restore only the person's edits, not the
    // fields that they left unchanged.
    const newer = wordsOf(form.getState().unedited);
    const { words, unedited = newer } = kept;
    form.choose({ type: 'fields', fields: keepEdits(newer, words, unedited) });
  }
  return () => {
    end();
    if (isSignedIn()) draft.remove();
  };
}

/** `isReady`: whether the form already shows the texts of its agent. */
export function useUnsavedText(
  form: AgentForm,
  {
    accountId,
    agentId,
    isReady = true,
  }: { accountId: string; agentId?: string; isReady?: boolean },
): void {
  useEffect(() => {
    if (!isReady || !accountId) return;
    return keepUnsavedText(form, agentDraftOf(accountId, agentId), whileSameAccount());
  }, [form, accountId, agentId, isReady]);
}
