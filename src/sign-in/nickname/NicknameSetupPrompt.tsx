/*
 * Shows the editor while there is a prompt, and finishes a prompt made for another account.
 */
import { useEffect } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useNicknamePrompt } from '@/service/sign-in/nicknameSetup';
import { NicknameEditor } from '@/sign-in/nickname/NicknameEditor';

export function NicknameSetupPrompt() {
  const prompt = useNicknamePrompt((state) => state.prompt);
  const userId = useAuthStore((state) => state.user?.id);

  useEffect(() => {
    if (prompt?.accountId && prompt.accountId !== userId) prompt.finish();
  }, [prompt, userId]);

  // The key gives each prompt id its own editor, so no typed name carries over.
  return prompt ? <NicknameEditor key={prompt.id} prompt={prompt} /> : null;
}
