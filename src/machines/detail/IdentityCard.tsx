import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { MachineNameField } from '@/machines/card/MachineNameField';
import type { MachineCardActions } from '@/machines/card/useMachineCardActions';
import { describeComputer, describeOwner } from '@/machines/detail/machineSummaries';
import { machineStates } from '@/machines/presence/machinePresentation';
import type { Machine } from '@/model/machine/machine';
import { joinFacts } from '@/model/text/joinFacts';
import { Card } from '@/ui/list/Card';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { StatusDot } from '@/ui/status/StatusDot';
import { Text } from '@/ui/Text';

function stateOf({ remoteAccessDisabledAt, online }: Machine) {
  if (remoteAccessDisabledAt) return machineStates.paused;
  return online ? machineStates.online : machineStates.offline;
}

export function IdentityCard({
  machine,
  actions,
}: {
  machine: Machine;
  actions: MachineCardActions;
}) {
  const { t } = useTranslation();
  const { label, tone } = stateOf(machine);

  return (
    <Card style={styles.card} testID="machine-identity">
      <View style={styles.name}>
        <StatusDot size={9} tone={tone} label={t(label)} />
        <MachineNameField name={machine.name} actions={actions} />
      </View>
      <View style={styles.lines}>
        <Text step="secondary" tone="secondary">
          {joinFacts(...describeComputer(machine), t(label))}
        </Text>
        {label === 'machine_offline' && (
          <Text step="metadata" tone="secondary">
            {t('machine_offline_restart_hint')}
          </Text>
        )}
        {!actions.isOwner && (
          <Text step="metadata" tone="muted">
            {describeOwner(machine, t)}
          </Text>
        )}
        <ErrorLine text={actions.renameError} />
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { gap: 6 },
  name: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  lines: { gap: 4, paddingLeft: 19 },
});
