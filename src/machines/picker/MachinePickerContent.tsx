import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { isViewOnly } from '@/machines/presence/machineOwnership';
import { useListAnswer } from '@/model/account/listAnswers';
import type { Project } from '@/model/project/project';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { LoadState } from '@/ui/status/LoadState';
import { UnknownList } from '@/ui/status/UnknownList';
import { PickedMachine } from './PickedMachine';

/** Lists the machines on which a project can be created now, and after them the offline ones. */
export function MachinePickerContent({ onCreated }: { onCreated(project: Project): void }) {
  const { t } = useTranslation();
  const machines = useMachinesStore((state) => state.machines);
  const answer = useListAnswer('machines');
  const isConnected = useRelayConnectivitySnapshot()?.phase === 'connected';
  const hasGivenUp = useAppConnectivityStatus() === 'disconnected';

  const ready = machines.filter((machine) => machine.online && !isViewOnly(machine));
  const listed = [...ready, ...machines.filter(({ online }) => !online)];

  return (
    <>
      {!isConnected &&
        (hasGivenUp ? (
          <LoadState state="offline" text={t('relay_not_connected_short')} />
        ) : (
          <LoadState state="loading" text={t('machine_reconnecting')} />
        ))}
      {isConnected &&
        machines.length === 0 &&
        (answer === 'answered' ? (
          <LoadState state="empty" icon="desktop-outline" text={t('setup_no_machine')} />
        ) : (
          <UnknownList answer={answer} failure={t('machines_load_failed_title')} />
        ))}
      {/* Without the relay the cards are hidden but stay mounted, so that nothing typed or chosen gets
          lost. */}
      <View style={[styles.cards, !isConnected && styles.hidden]}>
        {listed.map((machine) => (
          <PickedMachine key={machine.id} machine={machine} onCreated={onCreated} />
        ))}
      </View>
    </>
  );
}

const styles = StyleSheet.create({ cards: { gap: 12 }, hidden: { display: 'none' } });
