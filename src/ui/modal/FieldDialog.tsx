import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, type TextInput, View } from 'react-native';
import { Button } from '@/ui/input/Button';
import { Field, type FieldProps } from '@/ui/input/Field';
import { metrics } from '@/ui/theme/metrics';
import { CentredDialog } from './CentredDialog';

export interface FieldDialogProps {
  visible: boolean;
  /** Also the field's label for screen readers. */
  title: string;
  value: string;
  onChangeText(text: string): void;
  /** Placeholder, length, error and whatever else the field takes. */
  field?: Partial<Omit<FieldProps, 'ref'>>;
  confirmLabel: string;
  /** Stands beside the spinner while `busy`. */
  busyLabel?: string;
  /** The text is on its way, and nothing can be added to it. */
  busy?: boolean;
  /** While `busy`, the dialog can't be left. */
  locksWhileBusy?: boolean;
  confirmDisabled?: boolean;
  /** That of the confirming button. Without it, the button turns pale. */
  disabledOpacity?: number;
  /** Also for the keyboard's done key. */
  onConfirm(): void;
  /** Also for the system's back and a press beside the dialog. */
  onCancel(): void;
  /** Its parts get `-input`, `-cancel` and `-confirm` after it. */
  testID?: string;
  /** Stands between the field and the buttons. */
  children?: ReactNode;
}

/** A centred dialog that asks for one line of text. It opens with the whole text selected. */
export function FieldDialog(props: FieldDialogProps) {
  return props.visible ? <OpenDialog {...props} /> : null;
}

function OpenDialog({ title, busy, confirmDisabled, testID, ...dialog }: FieldDialogProps) {
  const { t } = useTranslation();
  const input = useRef<TextInput>(null);
  const isLocked = busy && dialog.locksWhileBusy;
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
      // Android raises no keyboard for a field that takes the focus before its window has it.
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
          label={t('cancel')}
          tone="plain"
          disabled={isLocked}
          onPress={cancel}
          style={styles.button}
          testID={part('cancel')}
        />
        <Button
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
  // It scrolls where the keyboard leaves too little room, and keeps clear of the focus ring.
  frame: { flexGrow: 0, margin: -4 },
  fields: { gap: 16, padding: 4 },
  field: metrics.control,
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 8 },
  button: { ...metrics.control, flexShrink: 1, minWidth: 88, paddingHorizontal: 12 },
});
