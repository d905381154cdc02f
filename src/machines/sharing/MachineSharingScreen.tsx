import { useLocalSearchParams } from 'expo-router';
import { type ReactNode, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { AbsentMachine } from '@/machines/presence/AbsentMachine';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { GrantSection } from '@/machines/sharing/GrantSection';
import { sortGrants } from '@/machines/sharing/grantRules';
import { InviteSheet } from '@/machines/sharing/InviteSheet';
import { createMachineSharing } from '@/machines/sharing/machineSharing';
import type { Machine } from '@/model/machine/machine';
import type { MachineGrant } from '@/model/machine/machineGrant';
import type { ReadList } from '@/model/read/answers';
import { listedMachines, useMachineById } from '@/model/stores/machinesStore';
import { visibleName } from '@/model/text/visibleText';
import { alert } from '@/platform/dialogs';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { reloadMachines } from '@/sync/account/reloadMachines';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { PullToRefresh } from '@/ui/list/PullToRefresh';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';

/** On this screen, an owner invites others to a machine and revokes their access. */
export function MachineSharingScreen() {
  const { t } = useTranslation();
  const goBack = useGoBack('/(main)/machines');
  const { machineId } = useLocalSearchParams<{ machineId?: string }>();
  const machine = useMachineById(machineId);
  const header = <AppPageHeader title={t('machine_share_page_title')} onBack={goBack} />;

  if (machine && isMachineOwner(machine)) return <OwnerPage machine={machine} header={header} />;
  return (
    <Screen grouped header={header} testID="machine-sharing-screen">
      {machine ? (
        <LoadState state="empty" icon="lock-closed-outline" text={t('machine_share_owner_only')} />
      ) : (
        <AbsentMachine />
      )}
    </Screen>
  );
}

/**
 * Loads the grants of a machine, or none if the machine belongs to somebody else. Only the service's list of
 * machines says whose machine it is, so that list is needed first.
 */
async function listOwnGrants(machineId: string): Promise<ReadList<MachineGrant>> {
  const machines = listedMachines() ?? (await reloadMachines());
  const isOwn = isMachineOwner(machines.find(({ id }) => id === machineId));
  return isOwn ? machineAccountClient.listGrants(machineId) : [];
}

function OwnerPage({ machine, header }: { machine: Machine; header: ReactNode }) {
  const { t } = useTranslation();
  const machineName = machine.name || t('machine');
  const [state, sharing] = useModel(
    (inputs: () => { failed: string; name: string }) =>
      createMachineSharing(machine.id, {
        ...machineAccountClient,
        listGrants: listOwnGrants,
        reloadMachines,
        onRevokeFailed: (text) => alert(inputs().failed, text),
        onInviteFailed: (text) => alert(inputs().name, text),
        isCurrent: whileSameAccount(),
      }),
    [machine.id],
    { inputs: { failed: t('machine_share_action_failed'), name: machineName } },
  );
  const { grants, list, refreshing, revokingIds } = state;
  const { people, pending } = useMemo(() => sortGrants(grants), [grants]);
  const section = { machineName, revokingIds, onRevoke: sharing.revoke };

  return (
    <Screen
      grouped
      header={header}
      scrollProps={{
        refreshControl: <PullToRefresh refreshing={refreshing} onRefresh={sharing.refresh} />,
      }}
      testID="machine-sharing-screen"
    >
      <Card>
        <View style={styles.machine}>
          <Icon name="desktop-outline" size={22} tone="brand" />
          <Text step="listTitle" numberOfLines={1} style={styles.name}>
            {visibleName(machineName)}
          </Text>
        </View>
        <Text step="secondary" tone="secondary">
          {t('machine_share_risk')}
        </Text>
      </Card>
      <Button
        icon="person-add-outline"
        label={t('machine_share_invite_use')}
        onPress={sharing.openInviting}
        testID="machine-share-invite"
      />
      {list === 'loaded' || grants.length > 0 ? (
        <>
          <GrantSection kind="people" grants={people} {...section} />
          <GrantSection kind="pending" grants={pending} {...section} />
        </>
      ) : list === 'loading' ? (
        <LoadState compact state="loading" />
      ) : (
        <LoadState
          compact
          state="failed"
          text={t('machine_share_load_failed')}
          onRetry={sharing.load}
        />
      )}
      <InviteSheet machineName={machineName} state={state} sharing={sharing} />
    </Screen>
  );
}

const styles = StyleSheet.create({
  machine: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  name: { flex: 1 },
});
