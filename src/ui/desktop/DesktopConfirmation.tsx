import { useIsFocused } from 'expo-router';
import { type RefObject, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { DesktopDialog } from './DesktopDialog';
import { DesktopDialogButtons } from './DesktopDialogButtons';
import { DesktopDialogClose } from './DesktopDialogClose';
import { DesktopMachineAction } from './DesktopMachineAction';

interface Props {
  title: string;
  body?: string;
  confirmLabel: string;
  cancelLabel: string;
  destructive?: boolean;
  busy?: boolean;
  /** Why the last attempt failed. */
  error?: string | null;
  returnFocusRef?: RefObject<object | null>;
  onCancel(): void;
  onConfirm(): void;
  testID?: string;
}

/** A dialog that asks the person to confirm something. It is open while it is mounted and its page is in front. */
export function DesktopConfirmation(props: Props) {
  const { title, body, confirmLabel, cancelLabel, destructive, busy, onCancel } = props;
  const cancel = useRef<View>(null);
  // A question that is ready only after the person has left its page waits until they come back.
  if (!useIsFocused()) return null;
  return (
    <DesktopDialog
      title={title}
      busy={busy}
      initialFocusRef={cancel}
      returnFocusRef={props.returnFocusRef}
      onClose={onCancel}
    >
      <View role="alert" style={styles.content} testID={props.testID}>
        {body ? (
          <Text step="desktop.body" tone="secondary">
            {visibleSentence(body)}
          </Text>
        ) : null}
        <ErrorLine text={props.error} />
        <DesktopDialogButtons style={styles.buttons}>
          <DesktopDialogClose actionRef={cancel} label={cancelLabel} onPress={onCancel} />
          <DesktopMachineAction
            compact
            primary={!destructive}
            destructive={destructive}
            label={confirmLabel}
            busy={busy}
            onPress={props.onConfirm}
            testID="desktop-confirm"
          />
        </DesktopDialogButtons>
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({
  content: { gap: 14 },
  buttons: { marginTop: 6 },
});
