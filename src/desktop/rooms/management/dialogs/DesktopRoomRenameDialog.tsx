/*
 * Shows the rename form and keeps no state of its own: the text, the busy flag and the failure
 * come from the caller, and each edit goes back through onChange. The ref to the text field is
 * shared with the dialog frame, which takes it as the initial focus.
 */
import { type RefObject, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInput, View } from 'react-native';
import { LONGEST_ROOM_NAME } from '@/rooms/roomLimits';
import type { RenameFailure } from '@/rooms/settings/roomRename';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopDialogButtons } from '@/ui/desktop/DesktopDialogButtons';
import { DesktopDialogClose } from '@/ui/desktop/DesktopDialogClose';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Field } from '@/ui/input/Field';

interface Props {
  value: string;
  /**
   * Only handed to the dialog frame. The confirm button does not look at it, so an unchanged name
   * can be confirmed too.
   */
  isChanged: boolean;
  busy: boolean;
  failure: RenameFailure | null;
  returnFocusRef?: RefObject<object | null>;
  onChange(text: string): void;
  onCancel(): void;
  /**
   * Called by the button and by submitting the field. Only the button is disabled for a blank
   * name, so the handler can be called with one. The text arrives untrimmed: "Den " enables the
   * button, "  " does not.
   */
  onConfirm(): void;
}

/** The dialog for a room's new name. It is open as long as this component is mounted. */
export function DesktopRoomRenameDialog({ value, isChanged, busy, failure, ...dialog }: Props) {
  const { t } = useTranslation();
  const field = useRef<TextInput>(null);
  // Submitting keeps the focus in the field, so the person can correct the name at once after a
  // failure.
  return (
    <DesktopDialog
      title={t('spaces_settings_name')}
      busy={busy}
      isChanged={isChanged}
      initialFocusRef={field}
      returnFocusRef={dialog.returnFocusRef}
      onClose={dialog.onCancel}
    >
      <View style={styles.content} testID="desktop-room-rename-dialog">
        <Field
          ref={field}
          hidesLabel
          selectTextOnFocus
          label={t('spaces_settings_name')}
          value={value}
          maxLength={LONGEST_ROOM_NAME}
          editable={!busy}
          error={failure && t(failure)}
          onChangeText={dialog.onChange}
          onSubmitEditing={dialog.onConfirm}
          submitBehavior="submit"
          testID="desktop-room-rename-name"
        />
        <DesktopDialogButtons>
          <DesktopDialogClose label={t('cancel')} onPress={dialog.onCancel} />
          <DesktopMachineAction
            compact
            primary
            label={t('confirm')}
            busy={busy}
            disabled={!value.trim()}
            onPress={dialog.onConfirm}
            testID="desktop-room-rename-confirm"
          />
        </DesktopDialogButtons>
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({
  content: { gap: 16 },
});
