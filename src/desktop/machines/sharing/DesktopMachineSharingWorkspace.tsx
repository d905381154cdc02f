import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { i18n } from '@/i18n/setup';
import { machineHref } from '@/machines/machineRoutes';
import { describeGrant } from '@/machines/sharing/describeGrant';
import { sortGrants } from '@/machines/sharing/grantRules';
import { createMachineSharing } from '@/machines/sharing/machineSharing';
import type { Machine } from '@/model/machine/machine';
import type { MachineGrant } from '@/model/machine/machineGrant';
import { alert } from '@/platform/dialogs';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPage } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { Icon } from '@/ui/Icon';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { useReloadOnline } from '@/ui/status/useReloadOnline';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { desktopMachineSharingClient } from './desktopMachineSharingClient';
import { InviteDialog } from './InviteDialog';
import { RevokeDialog } from './RevokeDialog';

/** The owner shares the machine with others here, and can revoke the access. One change runs at a time. */
export function DesktopMachineSharingWorkspace(props: { machine: Machine; onBack?: () => void }) {
  const { machine, onBack } = props;
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const [revoking, setRevoking] = useState<MachineGrant | null>(null);
  const name = machine.name || t('machine');
  const [state, sharing] = useModel(
    (latest) =>
      createMachineSharing(machine.id, {
        ...desktopMachineSharingClient,
        // Nothing to do: the host reloads the machines itself.
        reloadMachines: async () => {},
        isCurrent: whileSameAccount(),
        onRevokeFailed(text) {
          const { isAsking, name } = latest();
          if (!isAsking) alert(name, text || i18n.t('machine_share_action_failed'));
        },
        onInviteFailed: (text) => alert(latest().name, text),
      }),
    [machine.id],
    { inputs: { isAsking: !!revoking, name } },
  );
  const { grants, list, loadFailure } = state;
  useReloadOnline(list === 'failed' ? sharing.load : undefined);
  const { people, pending } = sortGrants(grants);
  const busy = state.creating || state.revokingIds.length > 0;
  const { pathname, params } = machineHref(machine.id);
  const goBack =
    onBack ?? (() => router.replace({ pathname, params: { ...params, returnFocus: 'sharing' } }));
  const section = { machineName: name, busy, onRevoke: setRevoking };

  function openInviting() {
    sharing.chooseExpiry('7d');
    sharing.openInviting();
  }

  return (
    <DesktopPage
      title={`${t('machine_share_page_title')} · ${name}`}
      onBack={goBack}
      backLabel={`${t('back')} · ${name}`}
      testID="desktop-machine-sharing-page"
    >
      <View style={styles.risk}>
        <Icon name="shield-outline" size={18} tone="warning" />
        <Text step="desktop.body" tone="secondary" style={styles.words}>
          {t('machine_share_risk')}
        </Text>
      </View>
      <DesktopMachineAction
        compact
        primary
        icon="person-add-outline"
        label={t('machine_share_invite_use')}
        disabled={busy}
        onPress={openInviting}
        testID="desktop-machine-invite"
      />
      {list === 'failed' && grants.length === 0 ? (
        <DesktopStateCard
          role="alert"
          icon="warning-outline"
          iconTone="error"
          body={loadFailure ?? ''}
        >
          <DesktopMachineAction compact label={t('retry')} onPress={sharing.load} />
        </DesktopStateCard>
      ) : list === 'loading' && grants.length === 0 ? (
        <LoadState compact state="loading" text={t('machines_loading')} />
      ) : (
        <>
          <GrantSection kind="people" grants={people} {...section} />
          <GrantSection kind="pending" grants={pending} {...section} />
          <ErrorLine text={loadFailure} />
        </>
      )}
      {state.isInviting && <InviteDialog machineName={name} state={state} sharing={sharing} />}
      {revoking && (
        <RevokeDialog
          machineName={name}
          grant={revoking}
          busy={busy}
          failure={state.revokeFailure}
          onClose={() => {
            sharing.clearRevokeFailure();
            setRevoking(null);
          }}
          onConfirm={async () => {
            if (await sharing.revoke(revoking.id)) setRevoking(null);
          }}
        />
      )}
    </DesktopPage>
  );
}

interface GrantSectionProps {
  kind: 'people' | 'pending';
  grants: readonly MachineGrant[];
  machineName: string;
  busy: boolean;
  onRevoke(grant: MachineGrant): void;
}

function GrantSection({ kind, grants, machineName, busy, onRevoke }: GrantSectionProps) {
  const { t } = useTranslation();
  return (
    <Section title={t(`machine_share_${kind}_title`)} testID={`desktop-share-${kind}`}>
      {grants.map((grant) => {
        const { name, expiry, revoke } = describeGrant(grant, machineName, t);
        return (
          <Row
            key={grant.id}
            icon={grant.redeemed ? 'person-outline' : 'time-outline'}
            title={name}
            detail={expiry}
            trailing={
              <DesktopMachineAction
                compact
                destructive
                label={revoke}
                disabled={busy}
                onPress={() => onRevoke(grant)}
              />
            }
          />
        );
      })}
      {grants.length === 0 && (
        <Row titleTone="secondary" title={t(`machine_share_${kind}_empty`)} />
      )}
    </Section>
  );
}

const styles = StyleSheet.create({
  risk: { flexDirection: 'row', gap: 10 },
  words: { flex: 1 },
});
