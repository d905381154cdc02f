import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { DesktopLocalMachineServiceSection } from '@/desktop/machines/thisComputer/DesktopLocalMachineServiceSection';
import type { DesktopControlView } from '@/desktop/machines/thisComputer/useDesktopControlState';
import type { ShownMachineState } from '@/desktop/machines/useShownMachineState';
import { canPauseMachineRemoteAccess } from '@/machines/commands/machineCommands';
import { describeComputer, describeOwner } from '@/machines/detail/machineSummaries';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import type { Machine } from '@/model/machine/machine';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { StatusDot } from '@/ui/status/StatusDot';
import { Text } from '@/ui/Text';
import { ClientVersionSection } from './ClientVersionSection';
import { DesktopMachineResourcesSection } from './DesktopMachineResourcesSection';
import type { MachineDialog } from './desktopMachineDetail';

interface Props {
  machine: Machine;
  status: ShownMachineState;
  /** The state of the client's service. Only set if the machine is the computer that the app runs on. */
  control: DesktopControlView | null;
  isUpgradedHere: boolean | null;
  pending: boolean;
  error: string | null;
  onAutoUpgrade(isOn: boolean): void;
  onOpen(dialog: MachineDialog): void;
}

/** Everything about one machine. Only its owner sees the controls. */
export function MachineSections(props: Props) {
  const { machine, status, control, pending, onOpen } = props;
  const { t } = useTranslation();
  const { presentation, shown } = status;
  const isOwner = isMachineOwner(machine);
  const isStateKnown = presentation === 'online' || presentation === 'offline';

  return (
    <>
      <View style={styles.facts}>
        {describeComputer(machine).map((fact) => (
          <Text key={fact} step="desktop.metadata" tone="secondary">
            {fact}
          </Text>
        ))}
        <View style={styles.status} testID="desktop-machine-status">
          <StatusDot size={7} tone={shown.tone} label="" />
          <Text step="desktop.metadata">{t(shown.label)}</Text>
        </View>
      </View>
      {shown.label === 'machine_offline' && !control && (
        <Text step="desktop.body" tone="secondary">
          {t('machine_offline_restart_hint')}
        </Text>
      )}
      {control && (
        <DesktopLocalMachineServiceSection
          machineId={machine.id}
          control={control}
          serverOnline={isStateKnown ? presentation === 'online' : undefined}
        />
      )}
      {!isOwner && (
        <Text step="desktop.body" tone="secondary">
          {describeOwner(machine, t)}
        </Text>
      )}
      <ClientVersionSection
        machine={machine}
        isUpgradedHere={props.isUpgradedHere}
        pending={pending}
        error={props.error}
        onAutoUpgrade={props.onAutoUpgrade}
        onUpgrade={() => onOpen('upgrade')}
      />
      <DesktopMachineResourcesSection machine={machine} status={status} />
      {machine.remoteAccessDisabledAt ? (
        <Text step="desktop.body" tone="secondary">
          {t(control ? 'desktop_local_resume_help' : 'machine_pause_terminal_resume')}
        </Text>
      ) : null}
      {isOwner && (
        <View style={styles.actions}>
          {canPauseMachineRemoteAccess(machine) && (
            <DesktopMachineAction
              compact
              label={t('machine_pause_action')}
              disabled={pending}
              onPress={() => onOpen('pause')}
              testID="desktop-machine-pause"
            />
          )}
          <DesktopMachineAction
            compact
            destructive
            label={t('unbind_machine')}
            disabled={pending}
            onPress={() => onOpen('remove')}
            testID="desktop-machine-remove"
          />
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  facts: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  status: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
});
