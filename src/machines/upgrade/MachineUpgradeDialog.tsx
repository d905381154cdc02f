import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { CLI_UPGRADE_COMMAND, type VersionChange } from '@/machines/cliVersion';
import type { MachineUpgradeModel } from '@/machines/upgrade/machineUpgrade';
import { UpgradeReport } from '@/machines/upgrade/UpgradeReport';
import { needsConfirmation } from '@/machines/upgrade/upgradeSteps';
import type { Machine } from '@/model/machine/machine';
import { leaveUntranslated } from '@/platform/pageTranslation';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { monospace } from '@/ui/theme/monospace';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { tint } from '@/ui/theme/tones';
import { useModelState } from '@/ui/useModel';

interface Props {
  machine: Machine;
  model: MachineUpgradeModel;
  onClose: () => void;
}

export function MachineUpgradeDialog({ machine, model, onClose }: Props) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { t } = useTranslation();
  const upgrade = useModelState(model);
  const { step } = upgrade;
  const asksFirst = needsConfirmation(upgrade);
  const isOver = step.kind === 'success' || step.kind === 'upToDate';

  const footer = (
    <View style={metrics.lastButtons}>
      {step.kind === 'ready' && (
        <Button
          tone={asksFirst ? 'warning' : 'brand'}
          label={t(asksFirst ? 'machine_upgrade_confirm_major' : 'machine_upgrade_now', {
            version: step.latest,
          })}
          onPress={model.handleUpgrade}
          testID="upgrade-start"
        />
      )}
      {step.kind === 'failed' && <Button label={t('retry')} onPress={model.checkUpdate} />}
      <Button
        tone="plain"
        label={t(isOver ? 'close' : 'cancel')}
        onPress={onClose}
        testID="upgrade-close"
      />
    </View>
  );

  return (
    <BottomSheet
      isOpen
      preferDialogOnWeb
      onClose={onClose}
      title={t('machine_upgrade_title')}
      closeButtonStyle="icon"
      bodyBackgroundColor={colors.groupedBackground}
      footer={footer}
    >
      <View style={styles.body} testID="upgrade-dialog">
        <Section>
          <Row
            title={t('machine_upgrade_machine')}
            value={machine.name || t('machine')}
            valueWraps
          />
          <Row
            title={t('machine_upgrade_current_version')}
            value={machine.cliVersion || '—'}
            valueWraps
          />
          {step.kind === 'ready' && (
            <Row
              title={t('machine_upgrade_latest_version')}
              value={step.latest}
              valueTone="primary"
              valueWraps
              trailing={<ChangeBadge change={step.changeType} />}
            />
          )}
        </Section>
        <UpgradeReport {...upgrade} />
        <Card>
          <Text step="compactAction">{t('machine_upgrade_manual')}</Text>
          <Text step="metadata" tone="secondary">
            {t('machine_upgrade_manual_description')}
          </Text>
          <Text ref={leaveUntranslated} selectable step="secondary" style={styles.command}>
            {CLI_UPGRADE_COMMAND}
          </Text>
        </Card>
      </View>
    </BottomSheet>
  );
}

const CHANGE_TONES = { major: 'error', minor: 'warning', patch: 'success' } as const;

function ChangeBadge({ change }: { change: VersionChange }) {
  const styles = useStyles();
  const tone = CHANGE_TONES[change];
  const backgroundColor = tint(useTheme().colors[tone]);
  return (
    <Text step="metadata" tone={tone} style={[styles.change, { backgroundColor }]}>
      {change}
    </Text>
  );
}

const useStyles = themedStyles((colors) => ({
  body: { gap: 14, paddingTop: 16 },
  change: { paddingHorizontal: 8, paddingVertical: 2, borderRadius: 8, overflow: 'hidden' },
  command: {
    ...monospace,
    padding: 12,
    borderRadius: 10,
    overflow: 'hidden',
    backgroundColor: colors.surfaceHover,
  },
}));
