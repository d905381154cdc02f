import { createContext, use } from 'react';
import { DesktopMachineAction, type DesktopMachineActionProps } from './DesktopMachineAction';

/** Whether the surrounding `DesktopDialog` can't be closed. */
export const DialogLock = createContext(false);

type Props = Pick<DesktopMachineActionProps, 'label' | 'onPress' | 'actionRef' | 'testID'>;

/** The button at the end of a `DesktopDialog` that closes the dialog. Disabled while the dialog can't be closed. */
export function DesktopDialogClose(props: Props) {
  return <DesktopMachineAction compact disabled={use(DialogLock)} {...props} />;
}
