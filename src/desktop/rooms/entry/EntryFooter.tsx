import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import {
  DesktopMachineAction,
  type DesktopMachineActionProps,
} from '@/ui/desktop/DesktopMachineAction';
import { useBriefLock } from '@/ui/useBriefLock';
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
  const isLocked = useBriefLock(state.busy);
  return (
    <View style={styles.footer}>
      <DesktopMachineAction
        compact
        label={t(closeLabel)}
        disabled={isLocked}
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
