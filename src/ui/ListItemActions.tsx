import { type RefObject, useEffect, useRef } from 'react';
import { alert } from '@/platform/dialogs';
import type { DialogButton } from '@/platform/dialogs/types';

export interface ListItemActionsProps {
  visible: boolean;
  /** "actions" offers the list first, "delete" goes straight to the confirmation. */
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
  /** Where the desktop surface anchors its menu. */
  anchorRef?: RefObject<object | null>;
}

/** The actions of a row, in the system's own dialogs. */
export function ListItemActionsModal(props: ListItemActionsProps) {
  const { visible, mode, title } = props;
  const shown = useRef<{ mode: string; title: string } | null>(null);

  useEffect(() => {
    if (!visible) {
      shown.current = null;
      return;
    }
    if (shown.current?.mode === mode && shown.current.title === title) return;
    shown.current = { mode, title };
    if (mode === 'delete') confirmDelete(props);
    else offerActions(props);
  }, [visible, mode, title]);

  return null;
}

const inTurn = (first: () => void, second: () => void) => () => {
  first();
  second();
};

function offerActions(props: ListItemActionsProps): void {
  const { title, pinLabel, deleteLabel, cancelLabel, onClose, onTogglePin } = props;
  const pin: DialogButton[] =
    pinLabel && onTogglePin ? [{ text: pinLabel, onPress: inTurn(onClose, onTogglePin) }] : [];
  alert(title, undefined, [
    ...pin,
    { text: deleteLabel, style: 'destructive', onPress: () => confirmDelete(props) },
    { text: cancelLabel, style: 'cancel', onPress: onClose },
  ]);
}

function confirmDelete(props: ListItemActionsProps): void {
  const { deleteConfirmTitle, deleteLabel, deleteMessage, cancelLabel, onClose, onDelete } = props;
  alert(deleteConfirmTitle ?? deleteLabel, deleteMessage, [
    { text: cancelLabel, style: 'cancel', onPress: onClose },
    { text: deleteLabel, style: 'destructive', onPress: inTurn(onClose, onDelete) },
  ]);
}
