import type { TFunction } from 'i18next';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInput, View } from 'react-native';
import { describeRemoval } from '@/machines/commands/describeRemoval';
import { newMachineName } from '@/machines/commands/machineCommands';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopDialogButtons } from '@/ui/desktop/DesktopDialogButtons';
import { DesktopDialogClose } from '@/ui/desktop/DesktopDialogClose';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Field } from '@/ui/input/Field';
import { ErrorLine } from '@/ui/status/ErrorLine';

interface Common {
  machineName: string;
  pending: boolean;
  error: string | null;
  onClose(): void;
}

/** `onRename` closes the dialog after the name is saved. If saving fails, the typed name is still there. */
export function RenameMachineDialog(
  props: Common & { currentName: string; onRename(name: string): Promise<unknown> },
) {
  const { machineName, currentName, pending, error, onClose, onRename } = props;
  const { t } = useTranslation();
  const [originalName] = useState(currentName);
  const [typed, setTyped] = useState(originalName);
  const field = useRef<TextInput>(null);
  const canSave = !pending && !!typed.trim();
  const save = async () => {
    const name = newMachineName(typed, originalName, currentName);
    if (!canSave) return;
    if (name) await onRename(name);
    else onClose();
  };

  return (
    <DesktopDialog
      title={`${t('rename_machine')} · ${machineName}`}
      busy={pending}
      isChanged={typed !== originalName}
      initialFocusRef={field}
      onClose={onClose}
    >
      <View style={styles.body}>
        <Field
          ref={field}
          hidesLabel
          label={t('rename_machine')}
          placeholder={t('rename_machine_placeholder')}
          value={typed}
          editable={!pending}
          selectTextOnFocus
          onChangeText={setTyped}
          onSubmitEditing={save}
          submitBehavior="submit"
          testID="desktop-machine-name"
        />
        <ErrorLine text={error} />
        <DesktopDialogButtons>
          <DesktopDialogClose label={t('cancel')} onPress={onClose} />
          <DesktopMachineAction
            compact
            primary
            label={t('confirm')}
            busy={pending}
            disabled={!canSave}
            onPress={save}
          />
        </DesktopDialogButtons>
      </View>
    </DesktopDialog>
  );
}

const QUESTIONS = {
  pause: {
    title: 'machine_pause_action',
    body: (t: TFunction) => t('machine_pause_confirm_body'),
    confirm: 'machine_pause_confirm_action',
  },
  remove: {
    title: 'unbind_machine',
    body: describeRemoval,
    confirm: 'unbind_machine_action',
  },
} as const;

export function ConfirmMachineDialog(
  props: Common & { kind: keyof typeof QUESTIONS; machineId: string; onConfirm(): void },
) {
  const { t } = useTranslation();
  const { title, body, confirm } = QUESTIONS[props.kind];
  return (
    <DesktopConfirmation
      destructive
      title={`${t(title)} · ${props.machineName}`}
      body={body(t, props.machineId)}
      confirmLabel={t(confirm)}
      cancelLabel={t('cancel')}
      busy={props.pending}
      error={props.error}
      onCancel={props.onClose}
      onConfirm={props.onConfirm}
    />
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
});
