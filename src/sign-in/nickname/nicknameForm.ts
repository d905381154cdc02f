/*
 * Keeps the name being edited and saves it through the prompt. The prompt is finished only after a
 * successful save; a failure stays until the next edit or attempt.
 */
import { createStore } from 'zustand/vanilla';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { readable } from '@/model/screen/screenModel';
import type { NicknamePrompt } from '@/service/sign-in/nicknameSetup';

export interface NicknameFormState {
  name: string;
  saving: boolean;
  failure: 'first_login_name_required' | 'nickname_save_failed' | 'failure_unconfirmed' | null;
}

export function createNicknameForm(prompt: NicknamePrompt) {
  const store = createStore<NicknameFormState>()(() => ({
    name: prompt.name,
    saving: false,
    failure: null,
  }));
  const { getState, setState } = store;

  return {
    ...readable(store),

    setName: (name: string) => setState({ name, failure: null }),

    async save(): Promise<void> {
      // The keyboard and the button both call `save`, so a second call must not send the name
      // twice.
      if (getState().saving) return;
      // `'  Ada   B '` becomes `'Ada B'`; spaces alone become empty and are refused.
      const chosen = getState().name.replace(/\s+/g, ' ').trim();
      if (!chosen) return setState({ failure: 'first_login_name_required' });
      setState({ saving: true, failure: null });
      try {
        await prompt.save(chosen);
        prompt.finish();
      } catch (error) {
        setState({ failure: failureKey(error, 'nickname_save_failed') });
      } finally {
        setState({ saving: false });
      }
    },
  };
}
