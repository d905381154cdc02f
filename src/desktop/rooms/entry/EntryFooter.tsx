import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { DesktopDialogClose } from '@/ui/desktop/DesktopDialogClose';
import {
  DesktopMachineAction,
  type DesktopMachineActionProps,
} from '@/ui/desktop/DesktopMachineAction';
import type { RoomEntry, RoomEntryState } from './roomEntry';

export interface StageProps {
  state: RoomEntryState;
  entry: RoomEntry;
}

interface Props extends StageProps {
  closeLabel?: 'cancel' | 'done';
  action?: Pick<
    DesktopMachineActionProps,
    'label' | 'onPress' | 'disabled' | 'destructive' | 'actionRef'
  >;
}

export function EntryFooter({ state, entry, closeLabel = 'cancel', action }: Props) {
  const { t } = useTranslation();
  return (
    <View style={styles.footer}>
      <DesktopDialogClose
        label={t(closeLabel)}
        onPress={entry.close}
        testID="desktop-room-entry-cancel"
      />
      {action && (
        <DesktopMachineAction
          compact
          primary={!action.destructive}
          busy={state.busy}
          testID="desktop-room-entry-action"
          {...action}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  footer: { flexDirection: 'row', justifyContent: 'flex-end', gap: 10, marginTop: 6 },
});
