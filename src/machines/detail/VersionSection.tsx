import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { isMachineCliVersionBlocked } from '@/machines/cliVersion';
import { canSetAutoUpgrade } from '@/machines/commands/machineCommands';
import type { MachineDetailModel } from '@/machines/detail/machineDetail';
import { describeVersion } from '@/machines/detail/machineSummaries';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { useCliUpdateAvailable } from '@/machines/upgrade/useCliUpdateAvailable';
import type { Machine } from '@/model/machine/machine';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { SwitchRow } from '@/ui/list/SwitchRow';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { useModelState } from '@/ui/useModel';

interface Props {
  machine: Machine;
  detail: MachineDetailModel;
  onUpgrade: () => void;
}

export function VersionSection({ machine, detail, onUpgrade }: Props) {
  const { t } = useTranslation();
  const { savingPolicy, policyFailure } = useModelState(detail);

  return (
    <View style={styles.block}>
      <Section>
        <Row
          title={t('machine_connector_version_title')}
          detail={describeVersion(machine, t)}
          detailTone={isMachineCliVersionBlocked(machine.cliVersion) ? 'warning' : 'secondary'}
        />
        {isMachineOwner(machine) && (
          <SwitchRow
            title={t('machine_auto_upgrade_title')}
            on={machine.autoUpgrade === 'patch'}
            onChange={detail.setAutoUpgrade}
            busy={savingPolicy}
            disabled={!canSetAutoUpgrade(machine)}
            testID="machine-auto-upgrade"
          />
        )}
        <MachineUpdateRow machine={machine} onUpgrade={onUpgrade} />
      </Section>
      {policyFailure && (
        <ErrorLine text={policyFailure.text || t(policyFailure.key)} style={styles.error} />
      )}
    </View>
  );
}

function MachineUpdateRow({ machine, onUpgrade }: Omit<Props, 'detail'>) {
  const { t } = useTranslation();
  const { hasUpdate, latestVersion: version } = useCliUpdateAvailable(machine);
  if (!hasUpdate || !version) return null;
  const title = t('machine_cli_update_found', { version });
  if (!isMachineOwner(machine)) return <Row title={title} />;
  const { online } = machine;
  return (
    <Row
      title={title}
      accessibilityLabel={t('machine_cli_update_to', { version })}
      detail={online ? undefined : t('machine_cli_update_offline')}
      value={online ? t('machine_cli_update_action') : undefined}
      valueTone="brand"
      chevron={online}
      disabled={!online}
      onPress={onUpgrade}
      testID="machine-update"
    />
  );
}

const styles = StyleSheet.create({ block: { gap: 8 }, error: { paddingHorizontal: 16 } });
