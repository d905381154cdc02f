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
 * Puts back into a form what was written there and not saved, and keeps on this device what is written
 * from now on, until the returned function is called. Whoever leaves the form has saved the words or
 * given them up, unless the sign-in has ended under it.
 */
export function keepWords(
  form: AgentForm,
  draft: ReturnType<typeof agentDraftOf>,
  isSignedIn: () => boolean,
): () => void {
  const kept = draft.get();
  if (kept) {
    // Another device may have changed the agent since, and what the person left alone follows that.
    const newer = wordsOf(form.getState().unedited);
    form.choose({ type: 'fields', fields: keepEdits(newer, kept.words, kept.unedited) });
  }
  const end = form.subscribe(() => {
    // A sign-out empties what the form is made of, and may have taken the draft away.
    if (!isSignedIn()) return;
    const state = form.getState();
    const [words, unedited] = [wordsOf(state.values), wordsOf(state.unedited)];
    if (deepEqual(words, unedited)) draft.remove();
    else draft.save({ words, unedited });
  });
  return () => {
    end();
    if (isSignedIn()) draft.remove();
  };
}

/** A form is ready once it has the texts of its agent. */
export function useKeptWords(
  form: AgentForm,
  {
    accountId,
    agentId,
    isReady = true,
  }: { accountId: string; agentId?: string; isReady?: boolean },
): void {
  useEffect(() => {
    if (!isReady || !accountId) return;
    return keepWords(form, agentDraftOf(accountId, agentId), whileSameAccount());
  }, [form, accountId, agentId, isReady]);
}
