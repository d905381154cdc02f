import { router, useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { MachineCard } from '@/machines/list/MachineCard';
import { MachineListStateNotice } from '@/machines/list/MachineListStateNotice';
import { createMachineList, resolveMachineListSurfaceState } from '@/machines/list/machineList';
import { machineHref } from '@/machines/machineRoutes';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { reloadMachines } from '@/sync/account/reloadMachines';
import type { AppConnectivityStatus } from '@/sync/relay/status/connectivity';
import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Button } from '@/ui/input/Button';
import { PullToRefresh } from '@/ui/list/PullToRefresh';
import { LoadState } from '@/ui/status/LoadState';
import { useModel } from '@/ui/useModel';
import { useTrueFor } from '@/ui/useTrueFor';

/** How long a paired computer may take to join the account. Until then, an empty list is shown as loading. */
const JOINS_WITHIN_MS = [30_000];

export function MachinesScreen() {
  const { t } = useTranslation();
  const { paired } = useLocalSearchParams<{ paired?: string }>();
  const isLate = useTrueFor(paired, JOINS_WITHIN_MS) > 0;
  const goBack = useGoBack();
  const machines = useMachinesStore((state) => state.machines);
  const loading = useMachinesStore((state) => state.loading);
  const remoteResolved = useMachinesStore((state) => state.remoteResolved);
  const openAddMachine = useSheetsStore((state) => state.openAddMachine);
  const status = useAppConnectivityStatus();
  const network = useNetworkStatus();
  const [state, list] = useModel(
    (connectivity: () => AppConnectivityStatus) =>
      createMachineList({ request: reloadMachines, connectivity, isCurrent: whileSameAccount() }),
    [],
    // "disconnected" means that the device has no network, not that the service is out of reach.
    { inputs: network === 'offline' ? 'disconnected' : 'connected' },
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads the list again when `status` changes
  useFocusEffect(useCallback(() => list.focus(), [list, status]));

  const machineCount = machines.length;
  const view = resolveMachineListSurfaceState({
    ...state,
    machineCount,
    loading: loading || (!!paired && !isLate),
    remoteResolved,
  });
  const add = machineCount > 0 && view !== 'forbidden' && (
    <HeaderIconButton icon="add" label={t('add_machine')} onPress={openAddMachine} />
  );

  return (
    <Screen
      grouped
      header={<AppPageHeader title={t('machines')} onBack={goBack} trailing={add} />}
      scrollProps={{
        refreshControl: <PullToRefresh refreshing={state.refreshing} onRefresh={list.refresh} />,
      }}
      contentStyle={styles.column}
      testID="machines-screen"
    >
      {view === 'empty' && <FirstMachineSetupPanel />}
      {view !== 'empty' && view !== 'ready' && view !== 'refreshing' && (
        <MachineListStateNotice state={view} compact={machineCount > 0} onRetry={list.refresh} />
      )}
      {view !== 'forbidden' &&
        machines.map((machine) => (
          <MachineCard
            key={machine.id}
            machine={machine}
            onExpand={() => router.navigate(machineHref(machine.id))}
          />
        ))}
    </Screen>
  );
}

function FirstMachineSetupPanel() {
  const { t } = useTranslation();
  return (
    <LoadState
      state="empty"
      icon="desktop-outline"
      title={t('no_machines')}
      text={t('setup_own_computer_hint')}
      testID="first-machine-setup"
    >
      <Button
        icon="add"
        label={t('add_machine')}
        onPress={() => router.navigate('/(main)/add-machine')}
      />
    </LoadState>
  );
}

const styles = StyleSheet.create({ column: { gap: 12 } });
