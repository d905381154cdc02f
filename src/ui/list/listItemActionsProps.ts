import type { RefObject } from 'react';

export interface ListItemActionsProps {
  visible: boolean;
  /** "actions" shows the menu first, "delete" goes straight to the confirmation. */
  mode: 'actions' | 'delete';
  /** The row's name. */
  title: string;
  /** The pin action is offered when it has both a label and a handler. */
  pinLabel?: string;
  deleteLabel: string;
  deleteConfirmTitle?: string;
  deleteMessage: string;
  cancelLabel: string;
  /** The caller sets `visible` to false. */
  onClose: () => void;
  onTogglePin?: () => void;
  onDelete: () => void;
  /** The desktop shows the menu beside this element. */
  anchorRef?: RefObject<object | null>;
}
