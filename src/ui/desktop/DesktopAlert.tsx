import { useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { chooseButton, type DrawnDialog, dismissDialog } from '@/platform/dialogs/drawnDialogs';
import { Text } from '@/ui/Text';
import { DesktopDialog } from './DesktopDialog';
import { DesktopDialogButtons } from './DesktopDialogButtons';
import { DesktopMachineAction } from './DesktopMachineAction';

/** A notice or a question that a phone would show as a system alert. */
export function DesktopAlert({ dialog }: { dialog: DrawnDialog }) {
  const { message = '', buttons } = dialog;
  // A dialog needs a title, so an alert that has only a message uses the message as its title.
  const title = dialog.title || message;
  const safest = useRef<View>(null);
  const cancel = buttons.find(({ style }) => style === 'cancel');
  const others = buttons.filter((button) => button !== cancel);
  // If there is only one alternative to "cancel", its button is highlighted, unless it deletes something.
  const onlyOther = others.length === 1 ? others[0] : null;
  return (
    <DesktopDialog
      staysOpen
      title={title}
      initialFocusRef={safest}
      onClose={() => dismissDialog(dialog)}
    >
      <View role="alert" style={styles.content}>
        {message !== title ? (
          <Text step="desktop.body" tone="secondary">
            {message}
          </Text>
        ) : null}
        <DesktopDialogButtons>
          {[...(cancel ? [cancel] : []), ...others].map((button, index) => (
            <DesktopMachineAction
              key={index}
              compact
              actionRef={index === 0 ? safest : undefined}
              primary={!!cancel && button === onlyOther && button.style !== 'destructive'}
              destructive={button.style === 'destructive'}
              label={button.text}
              onPress={() => chooseButton(dialog, button)}
            />
          ))}
        </DesktopDialogButtons>
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({ content: { gap: 20 } });
