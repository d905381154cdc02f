import type { RefObject } from 'react';

export interface ListItemActionsProps {
  visible: boolean;
  /** "actions" shows the menu first. "delete" asks at once whether to delete. */
  mode: 'actions' | 'delete';
  /** The row's name. */
  title: string;
  /** The menu contains the pin action only if `pinLabel` and `onTogglePin` are set. */
  pinLabel?: string;
  deleteLabel: string;
  deleteConfirmTitle?: string;
  /** Returns the text of the question, which appears when the text is there. */
  describeDeletion: () => Promise<string>;
  cancelLabel: string;
  /** The caller then has to set `visible` to false. */
  onClose: () => void;
  onTogglePin?: () => void;
  onDelete: () => void;
  /** The desktop shows the menu beside this element. */
  anchorRef?: RefObject<object | null>;
}
