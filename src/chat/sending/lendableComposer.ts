import type { ChatUploads } from '@/chat/uploads/chatUploads';
import type { ComposerContents } from './composerContents';
import type { createComposerField } from './composerField';

/**
 * The composer's text and files, which are usually the draft. While a queued message is edited, they are this
 * message, and the draft is kept aside.
 */
export function createLendableComposer(
  field: ReturnType<typeof createComposerField>,
  uploads: Pick<ChatUploads, 'getState' | 'replacePendingAttachments'>,
  isOpen: () => boolean,
) {
  let aside: ComposerContents | null = null;

  const shown = (): ComposerContents => ({
    text: field.input.getState().text,
    attachments: uploads.getState().uploadTasks,
  });

  function show({ text, attachments }: ComposerContents): void {
    field.put(text);
    uploads.replacePendingAttachments(attachments);
  }

  function setDraft(draft: ComposerContents): void {
    if (aside) aside = draft;
    else if (isOpen()) show(draft);
  }

  return {
    shown,
    show,
    draft: () => aside ?? shown(),
    setDraft,

    /** Like `setDraft`, but the person may still be typing in the old text. */
    exchangeDraft(draft: ComposerContents): void {
      if (!aside) field.exchangeText(shown().text, draft.text, { isReturn: true });
      setDraft(draft);
    },

    /** Shows a queued message, to edit it. The returned function shows the draft again. */
    lend(borrowed: ComposerContents): () => void {
      aside = shown();
      show(borrowed);
      return () =>
        field.whenFree(() => {
          const draft = aside ?? shown();
          aside = null;
          setDraft(draft);
        });
    },
  };
}
