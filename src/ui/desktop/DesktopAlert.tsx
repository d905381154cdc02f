import { useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { chooseButton, type DrawnDialog, dismissDialog } from '@/platform/dialogs/drawnDialogs';
import { Text } from '@/ui/Text';
import { DesktopDialog } from './DesktopDialog';
import { DesktopDialogButtons } from './DesktopDialogButtons';
import { DesktopMachineAction } from './DesktopMachineAction';

/** A notice or a question of the app, which a phone draws as an alert. */
export function DesktopAlert({ dialog }: { dialog: DrawnDialog }) {
  const { title = '', message, buttons } = dialog;
  const safest = useRef<View>(null);
  const cancel = buttons.find(({ style }) => style === 'cancel');
  const others = buttons.filter((button) => button !== cancel);
  const onlyWayOn = others.length === 1 ? others[0] : null;
  return (
    <DesktopDialog title={title} initialFocusRef={safest} onClose={() => dismissDialog(dialog)}>
      <View role="alert" style={styles.content}>
        {message ? (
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
              primary={!!cancel && button === onlyWayOn && button.style !== 'destructive'}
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
