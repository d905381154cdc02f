import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { CLI_UPGRADE_COMMAND } from '@/machines/cliVersion';
import { createMachineUpgrade } from '@/machines/upgrade/machineUpgrade';
import { UpgradeProgress } from '@/machines/upgrade/UpgradeProgress';
import { needsConfirmation, type Upgrade } from '@/machines/upgrade/upgradeSteps';
import type { Machine } from '@/model/machine/machine';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { askMachine } from '@/sync/account/askMachine';
import { observeMachine } from '@/sync/account/observeMachine';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopRow } from '@/ui/desktop/DesktopRow';
import { DesktopSection } from '@/ui/desktop/DesktopSection';
import { Icon, type IconName } from '@/ui/Icon';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { monospace } from '@/ui/theme/monospace';
import type { Tone } from '@/ui/theme/tones';
import { useModel } from '@/ui/useModel';
import { fetchDesktopCliVersion } from './fetchDesktopCliVersion';

interface Props {
  machine: Machine;
  machineName: string;
  onClose(): void;
}

/** Closing it tells the machine nothing: opened again, it shows how far the upgrade has come. */
export function DesktopMachineUpgradeDialog({ machine, machineName, onClose }: Props) {
  const { t } = useTranslation();
  const { id } = machine;
  const [upgrade, model] = useModel(
    () =>
      createMachineUpgrade(id, {
        newestVersion: fetchDesktopCliVersion,
        observe(onFailed) {
          const { held, release } = observeMachine(id);
          held.catch(onFailed);
          return release;
        },
        start: (request) => askMachine(id, 'upgrade.start', request, { connectTimeoutMs: 15_000 }),
        isCurrent: whileSameAccount(),
      }),
    [id],
  );
  const { step } = upgrade;
  const asksFirst = needsConfirmation(upgrade);

  return (
    <DesktopDialog title={`${t('machine_upgrade_title')} · ${machineName}`} onClose={onClose}>
      <View style={styles.body} testID="desktop-upgrade">
        <DesktopSection>
          <DesktopRow
            label={t('machine_upgrade_current_version')}
            value={machine.cliVersion || '—'}
          />
          {step.kind === 'ready' && (
            <DesktopRow label={t('machine_upgrade_latest_version')} value={step.latest} />
          )}
        </DesktopSection>
        <StepReport {...upgrade} />
        <View style={styles.manual}>
          <Text role="heading" step="desktop.sectionTitle">
            {t('machine_upgrade_manual')}
          </Text>
          <Text step="desktop.metadata" tone="secondary">
            {t('desktop_machine_upgrade_manual_description')}
          </Text>
          <Text selectable step="desktop.code" style={monospace}>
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

function StepReport({ step, reported }: Upgrade) {
  const { t } = useTranslation();
  switch (step.kind) {
    case 'checking':
      return <LoadState compact state="loading" text={t('machine_upgrade_checking')} />;
    case 'upToDate':
      return <Note icon="checkmark-circle" tone="success" text={t('machine_upgrade_up_to_date')} />;
    case 'ready':
      if (step.changeType !== 'major') return null;
      return (
        <Note icon="warning-outline" tone="warning" text={t('machine_upgrade_major_warning')} />
      );
    case 'upgrading':
      return <UpgradeProgress version={step.latest} reported={reported} isDone={false} />;
    case 'success': {
      const { from, to } = step;
      const text =
        from === to
          ? t('machine_upgrade_up_to_date_version', { version: to })
          : t('machine_upgrade_success_versions', { from: from || '—', to });
      return (
        <>
          <Note icon="checkmark-circle" tone="success" text={text} />
          <UpgradeProgress version={to} reported={reported} isDone />
        </>
      );
    }
    case 'failed': {
      const title = step.rolledBack
        ? 'machine_upgrade_failed_rolled_back'
        : 'machine_upgrade_failed';
      const reason = step.text || t(step.key);
      return <Note icon="warning-outline" tone="error" text={t(title)} detail={reason} />;
    }
  }
}

interface NoteProps {
  icon: IconName;
  tone: Tone;
  text: string;
  detail?: string;
}

function Note({ icon, tone, text, detail }: NoteProps) {
  return (
    <View role={tone === 'error' ? 'alert' : 'status'} style={styles.note}>
      <Icon name={icon} size={18} tone={tone} />
      <View style={styles.words}>
        <Text step="desktop.body" tone={tone}>
          {text}
        </Text>
        {detail && detail !== text ? (
          <Text selectable step="desktop.metadata" tone="secondary">
            {detail}
          </Text>
        ) : null}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
  manual: { gap: 4 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8 },
  note: { flexDirection: 'row', gap: 8 },
  words: { flex: 1, minWidth: 0, gap: 2 },
});
