import { useTranslation } from 'react-i18next';
import { isMachineCliVersionBlocked, MIN_RELAY_UPLOAD_CLI_VERSION } from '@/machines/cliVersion';
import { canSetAutoUpgrade } from '@/machines/commands/machineCommands';
import { describeVersion } from '@/machines/detail/machineSummaries';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import type { Machine } from '@/model/machine/machine';
import { DesktopSwitch } from '@/ui/desktop/DesktopSwitch';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';

interface Props {
  machine: Machine;
  /** Whether this page can start the upgrade of the machine's client. Null until this is known. */
  isUpgradedHere: boolean | null;
  pending: boolean;
  error: string | null;
  onAutoUpgrade(isOn: boolean): void;
  onUpgrade(): void;
}

export function ClientVersionSection(props: Props) {
  const { machine, isUpgradedHere, pending, onAutoUpgrade, onUpgrade } = props;
  const { t } = useTranslation();
  const { cliVersion: version = '' } = machine;
  const isOwner = isMachineOwner(machine);
  const isBlocked = isMachineCliVersionBlocked(version);

  return (
    <>
      <Section title={t('desktop_machine_client_version_title')} testID="desktop-machine-client">
        <Row title={describeVersion(machine, t)} titleTone={isBlocked ? 'warning' : 'secondary'} />
        {isOwner && isUpgradedHere && (
          <Row
            title={t('machine_auto_upgrade_title')}
            trailing={
              <DesktopSwitch
                accessibilityLabel={t('machine_auto_upgrade_title')}
                value={machine.autoUpgrade === 'patch'}
                disabled={!canSetAutoUpgrade(machine) || pending}
                onValueChange={onAutoUpgrade}
                testID="desktop-machine-auto-upgrade"
              />
            }
          />
        )}
        {isOwner && isUpgradedHere && (
          <Row
            title={t('machine_cli_upgrade_action')}
            onPress={onUpgrade}
            testID="desktop-machine-upgrade"
          />
        )}
      </Section>
      <ErrorLine text={props.error} />
      {isOwner && isBlocked && (
        <Text step="desktop.body" tone="warning">
          {t('machine_cli_blocked_detail', { version, minVersion: MIN_RELAY_UPLOAD_CLI_VERSION })}
        </Text>
      )}
      {isOwner && isUpgradedHere === false && (
        <Text step="desktop.metadata" tone="secondary">
          {t('desktop_machine_update_owner_unknown')}
        </Text>
      )}
    </>
  );
}
