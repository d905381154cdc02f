import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { CLI_UPGRADE_COMMAND, fetchDesktopCliVersion } from '@/machines/cliVersion';
import { createMachineUpgrade } from '@/machines/upgrade/machineUpgrade';
import { UpgradeReport } from '@/machines/upgrade/UpgradeReport';
import { needsConfirmation } from '@/machines/upgrade/upgradeSteps';
import type { Machine } from '@/model/machine/machine';
import { leaveUntranslated } from '@/platform/pageTranslation';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { tellMachine } from '@/sync/account/askMachine';
import { observeMachine } from '@/sync/account/observeMachine';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { Text } from '@/ui/Text';
import { monospace } from '@/ui/theme/monospace';
import { useModel } from '@/ui/useModel';

interface Props {
  machine: Machine;
  machineName: string;
  onClose(): void;
}

/** Closing the dialog does not stop the upgrade. If the dialog is opened again, it shows the progress. */
export function DesktopMachineUpgradeDialog({ machine, machineName, onClose }: Props) {
  const { t } = useTranslation();
  const { id } = machine;
  const [upgrade, model] = useModel(
    () =>
      createMachineUpgrade(id, {
        newestVersion: fetchDesktopCliVersion,
        observe(onFailed) {
          const { isObserved, release } = observeMachine(id);
          isObserved.catch(onFailed);
          return release;
        },
        start: (request, proof) =>
          tellMachine(id, 'upgrade.start', request, proof, { connectTimeoutMs: 15_000 }),
        isCurrent: whileSameAccount(),
      }),
    [id],
  );
  const { step } = upgrade;
  const asksFirst = needsConfirmation(upgrade);

  return (
    <DesktopDialog title={`${t('machine_upgrade_title')} · ${machineName}`} onClose={onClose}>
      <View style={styles.body} testID="desktop-upgrade">
        <Section>
          <Row title={t('machine_upgrade_current_version')} value={machine.cliVersion || '—'} />
          {step.kind === 'ready' && (
            <Row title={t('machine_upgrade_latest_version')} value={step.latest} />
          )}
        </Section>
        <UpgradeReport {...upgrade} />
        <View style={styles.manual}>
          <Text role="heading" step="desktop.sectionTitle">
            {t('machine_upgrade_manual')}
          </Text>
          <Text step="desktop.metadata" tone="secondary">
            {t('desktop_machine_upgrade_manual_description')}
          </Text>
          <Text ref={leaveUntranslated} selectable step="desktop.code" style={monospace}>
            {CLI_UPGRADE_COMMAND}
          </Text>
        </View>
        <View style={styles.buttons}>
          <DesktopMachineAction compact label={t('close')} onPress={onClose} />
          {step.kind === 'failed' && (
            <DesktopMachineAction compact primary label={t('retry')} onPress={model.checkUpdate} />
          )}
          {step.kind === 'ready' && (
            <DesktopMachineAction
              compact
              primary
              label={t(asksFirst ? 'machine_upgrade_confirm_major' : 'machine_upgrade_now', {
                version: step.latest,
              })}
              onPress={model.handleUpgrade}
              testID="desktop-upgrade-start"
            />
          )}
        </View>
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
  manual: { gap: 4 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8 },
});
