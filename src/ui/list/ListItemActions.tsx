import { useEffect, useRef } from 'react';
import { alert } from '@/platform/dialogs';
import type { DialogButton } from '@/platform/dialogs/types';
import { surface } from '@/platform/surface';
import { DesktopListItemActions } from '@/ui/desktop/menu/DesktopListItemActions';
import type { ListItemActionsProps } from './listItemActionsProps';

/** The actions of a row in a list: pin and delete. */
export const ListItemActionsModal =
  surface === 'desktop' ? DesktopListItemActions : SystemListItemActions;

/** Shows the actions in the system's dialogs, so the component itself renders nothing. */
function SystemListItemActions(props: ListItemActionsProps) {
  const { visible, mode, title } = props;
  const shown = useRef<{ mode: string; title: string } | null>(null);

  // Runs after every render, but shows the dialog only once for the same mode and title.
  useEffect(() => {
    if (!visible) {
      shown.current = null;
      return;
    }
    if (shown.current?.mode === mode && shown.current.title === title) return;
    shown.current = { mode, title };
    if (mode === 'delete') void confirmDelete(props);
    else offerActions(props);
  });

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
    { text: deleteLabel, style: 'destructive', onPress: () => void confirmDelete(props) },
    { text: cancelLabel, style: 'cancel', onPress: onClose },
  ]);
}

async function confirmDelete(props: ListItemActionsProps): Promise<void> {
  const { deleteConfirmTitle, deleteLabel, cancelLabel, onClose, onDelete } = props;
  alert(deleteConfirmTitle ?? deleteLabel, await props.describeDeletion(), [
    { text: cancelLabel, style: 'cancel', onPress: onClose },
    { text: deleteLabel, style: 'destructive', onPress: inTurn(onClose, onDelete) },
  ]);
}
