import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { StatusCard } from '@/machines/card/StatusCard';
import { canPauseMachineRemoteAccess } from '@/machines/commands/machineCommands';
import type { MachineDetailModel } from '@/machines/detail/machineDetail';
import type { Machine } from '@/model/machine/machine';
import { alert } from '@/platform/dialogs';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { nameFirst } from '@/ui/text/nameFirst';
import { useModelState } from '@/ui/useModel';

interface Props {
  machine: Machine;
  detail: MachineDetailModel;
  /**
   * Called when the question about pausing appears, and when an error below the question needs more space.
   */
  onUnfold: () => void;
}

/** The phone can pause a machine. Only the machine itself can end the pause. */
export function RemoteAccessBlock({ machine, detail, onUnfold }: Props) {
  const { t } = useTranslation();
  const { pause, pauseFailure } = useModelState(detail);

  if (machine.remoteAccessDisabledAt) {
    const explain = () =>
      alert(t('machine_resume_instructions_title'), t('machine_resume_instructions_body'));
    return (
      <StatusCard
        tone="warning"
        icon="pause-circle-outline"
        title={t('machine_paused')}
        text={t('machine_pause_terminal_resume')}
        action={{ label: t('machine_resume_action'), onPress: explain }}
        testID="machine-paused"
      />
    );
  }

  const canPause = canPauseMachineRemoteAccess(machine);
  if (pause === 'idle') {
    if (!canPause) return null;
    return (
      <Button
        tone="destructive"
        label={t('machine_pause_action')}
        onPress={detail.askToPause}
        testID="machine-pause"
      />
    );
  }

  // If the machine goes offline, the question disappears, unless it shows an error.
  if (!canPause && pause === 'confirming' && !pauseFailure) return null;
  return (
    <Card onLayout={onUnfold}>
      <Text role="heading" step="sectionTitle">
        {t('machine_pause_confirm_title')}
      </Text>
      <Text step="secondary" tone="secondary">
        {nameFirst(machine.name || t('machine'), t('machine_pause_confirm_body'))}
      </Text>
      <View style={styles.buttons}>
        <Button
          pill
          tone="plain"
          label={t('cancel')}
          disabled={pause === 'pausing'}
          onPress={detail.cancelPause}
        />
        <Button
          pill
          tone="destructive"
          label={t('machine_pause_confirm_action')}
          busy={pause === 'pausing'}
          disabled={!canPause}
          onPress={detail.confirmPause}
          testID="machine-pause-confirm"
        />
      </View>
      {pauseFailure && <ErrorLine text={pauseFailure.text || t(pauseFailure.key)} />}
    </Card>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 4 },
});
