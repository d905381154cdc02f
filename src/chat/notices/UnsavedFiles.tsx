import type { Chat } from '@/chat/chat';
import { UnsavedTexts } from '@/files/panel/UnsavedTexts';
import { fileDrafts } from '@/storage/documents/fileDrafts';
import { useModelState } from '@/ui/useModel';

/**
 * The unsaved texts of files that the person has edited beside a chat. Shown when the person may no longer change the
 * files, or the conversation is gone.
 */
export function UnsavedFiles({ chat }: { chat: Chat }) {
  const { accountId, sessionId } = chat.session;
  const drafts = useModelState(fileDrafts, ({ [accountId]: byMachine = {} }) =>
    Object.values(byMachine)
      .flat()
      .filter((draft) => draft.sessionId === sessionId),
  );
  return <UnsavedTexts drafts={drafts} />;
}
