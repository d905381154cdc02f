import { type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, type TextInput, View } from 'react-native';
import { useClosedByNavigation } from '@/ui/frame/useClosedByNavigation';
import { Button } from '@/ui/input/Button';
import { Field, type FieldProps } from '@/ui/input/Field';
import { metrics } from '@/ui/theme/metrics';
import { useBriefLock } from '@/ui/useBriefLock';
import { CentredDialog } from './CentredDialog';

export interface FieldDialogProps {
  visible: boolean;
  /** Also the field's label for screen readers. */
  title: string;
  value: string;
  onChangeText(text: string): void;
  /** More props for the field, such as a placeholder, a maximal length or an error. */
  field?: Partial<Omit<FieldProps, 'ref'>>;
  confirmLabel: string;
  busyLabel?: string;
  /** While the text is being saved, it can't be edited. */
  busy?: boolean;
  /** The dialog can't be closed while `busy`, but for ten seconds at most. */
  locksWhileBusy?: boolean;
  confirmDisabled?: boolean;
  /** The opacity of the confirm button while it is disabled. By default the button turns pale instead. */
  disabledOpacity?: number;
  /** Also called for the "done" key of the keyboard. */
  onConfirm(): void;
  /** Also called for the system's back button and for a press beside the dialog. */
  onCancel(): void;
  /** The field and the buttons get this id with `-input`, `-cancel` or `-confirm` after it. */
  testID?: string;
  /** Shown between the field and the buttons. */
  children?: ReactNode;
}

/** A centred dialog that asks for one line of text. It opens with the whole text selected. */
export function FieldDialog(props: FieldDialogProps) {
  return props.visible ? <OpenDialog {...props} /> : null;
}

function OpenDialog({ title, busy, confirmDisabled, testID, ...dialog }: FieldDialogProps) {
  const { t } = useTranslation();
  const input = useRef<TextInput>(null);
  const [shownValue] = useState(dialog.value);
  useClosedByNavigation({ isChanged: dialog.value !== shownValue, close: dialog.onCancel });
  const isLocked = useBriefLock(busy && dialog.locksWhileBusy);
  const cancel = () => {
    if (!isLocked) dialog.onCancel();
  };
  const confirm = () => {
    if (!busy && !confirmDisabled) dialog.onConfirm();
  };
  const part = (name: string) => testID && `${testID}-${name}`;

  return (
    <CentredDialog
      title={title}
      onRequestClose={cancel}
      onPressBeside={cancel}
      // Waits until the dialog's window has the focus. If a field gets the focus earlier, Android opens no
      // keyboard.
      onShow={() => setTimeout(() => input.current?.focus(), 50)}
      testID={testID}
    >
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={styles.frame}
        contentContainerStyle={styles.fields}
      >
        <Field
          ref={input}
          label={title}
          hidesLabel
          value={dialog.value}
          onChangeText={dialog.onChangeText}
          editable={!busy}
          selectTextOnFocus
          returnKeyType="done"
          submitBehavior="submit"
          onSubmitEditing={confirm}
          style={styles.field}
          testID={part('input')}
          {...dialog.field}
        />
        {dialog.children}
      </ScrollView>
      <View style={styles.buttons}>
        <Button
          pill
          label={t('cancel')}
          tone="plain"
          disabled={isLocked}
          onPress={cancel}
          style={styles.button}
          testID={part('cancel')}
        />
        <Button
          pill
          label={dialog.confirmLabel}
          busy={busy}
          busyLabel={dialog.busyLabel}
          disabled={busy || confirmDisabled}
          disabledOpacity={dialog.disabledOpacity}
          onPress={confirm}
          style={styles.button}
          testID={part('confirm')}
        />
      </View>
    </CentredDialog>
  );
}

const styles = StyleSheet.create({
  // The fields scroll if the keyboard leaves too little space. The padding makes space for their focus ring,
  // and the negative margin keeps it from moving the fields.
  frame: { flexGrow: 0, margin: -4 },
  fields: { gap: 16, padding: 4 },
  field: metrics.control,
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8 },
  button: { ...metrics.control, flexShrink: 1, minWidth: 88, paddingHorizontal: 12 },
});
