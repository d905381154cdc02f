import type { ChatUploads } from '@/chat/uploads/chatUploads';
import { type ComposerContents, mergeFailedSend } from './composerContents';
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

  /** Makes a change of the draft as soon as no input method is composing a word in it. */
  function whenFree(change: () => void): void {
    if (aside) change();
    else field.whenFree(change);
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

    whenFree,

    /**
     * Shows a queued message, to edit it. The returned function shows the draft again. With `keepsTyped` it puts
     * the composer's contents in front of the draft. `save` is called when the draft has changed.
     */
    lend(borrowed: ComposerContents, save: () => void): (keepsTyped?: boolean) => void {
      aside = shown();
      show(borrowed);
      return (keepsTyped) => {
        if (keepsTyped && aside) aside = mergeFailedSend(shown(), aside);
        // Saves at once, because the chat may close before the field is free.
        save();
        field.whenFree(() => {
          const draft = aside;
          aside = null;
          if (draft) setDraft(draft);
          save();
        });
      };
    },
  };
}
