import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { OfflineMachineCard } from '@/machines/card/OfflineMachineCard';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { LoadState } from '@/ui/status/LoadState';
import { MachinePickerCard } from './MachinePickerCard';

const takesProjects = ({ online, role, permission }: Machine) =>
  online && !(role === 'granted' && permission === 'view');

/** The machines on which a project can be made, and below them those that are offline. */
export function MachinePickerContent({ onCreated }: { onCreated(project: Project): void }) {
  const { t } = useTranslation();
  const machines = useMachinesStore((state) => state.machines);
  const isConnected = useRelayConnectivitySnapshot()?.phase === 'connected';
  const hasGivenUp = useAppConnectivityStatus() === 'disconnected';

  if (!isConnected) {
    return hasGivenUp ? (
      <LoadState state="offline" text={t('relay_not_connected_short')} />
    ) : (
      <LoadState state="loading" text={t('machine_reconnecting')} />
    );
  }
  if (machines.length === 0) {
    return <LoadState state="empty" icon="desktop-outline" text={t('setup_no_machine')} />;
  }
  return (
    <View style={styles.cards}>
      {machines.filter(takesProjects).map((machine) => (
        <MachinePickerCard key={machine.id} machine={machine} onCreated={onCreated} />
      ))}
      {machines.map(
        (machine) => !machine.online && <OfflineMachineCard key={machine.id} machine={machine} />,
      )}
    </View>
  );
}

const styles = StyleSheet.create({ cards: { gap: 12 } });
