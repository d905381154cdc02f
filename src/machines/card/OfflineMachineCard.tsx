import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { MachineCardActions } from '@/machines/card/useMachineCardActions';
import { sharedBy } from '@/machines/sharedBy';
import { filterAvailableAgentTypes } from '@/model/agent/agentAvailability';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import type { Machine } from '@/model/machine/machine';
import { visibleName } from '@/model/text/visibleText';
import { Card } from '@/ui/list/Card';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import { MachineNameField } from './MachineNameField';

interface Props {
  machine: Machine;
  actions: MachineCardActions;
}

/** Says how to get the machine online again, and offers only actions that work while it is offline. */
export function OfflineMachineCard({ machine, actions }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const owner = sharedBy(machine, t);
  const agentTypes = filterAvailableAgentTypes(machine.agentList);

  return (
    <Card style={styles.card} testID={`offline-machine-${machine.id}`}>
      <View style={[styles.header, styles.dimmed]}>
        <View style={styles.dot} />
        <MachineNameField name={machine.name} actions={actions} tone="secondary" />
        {!actions.editing && (
          <Text step="metadata" tone="secondary" style={[styles.chip, styles.badge]}>
            {t('machine_offline')}
          </Text>
        )}
      </View>
      {owner !== '' && (
        <Text step="metadata" tone="secondary" style={styles.owner}>
          {visibleName(owner)}
        </Text>
      )}
      <ErrorLine text={actions.renameError} />
      {agentTypes.length > 0 && (
        <View style={styles.agents}>
          {agentTypes.map((type) => (
            <Text key={type} step="metadata" tone="secondary" style={styles.chip}>
              {getAgentDisplayName(type)}
            </Text>
          ))}
        </View>
      )}
      <Text step="metadata" tone="secondary">
        {t('machine_offline_restart_hint')}
      </Text>
    </Card>
  );
}

const useStyles = themedStyles((colors) => ({
  card: { gap: 12, borderRadius: metrics.card.machineRadius },
  dimmed: { opacity: 0.7 },
  header: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  dot: { width: 9, height: 9, borderRadius: 4.5, backgroundColor: colors.groupedSeparator },
  owner: { marginTop: -8, paddingLeft: 17 },
  badge: { marginLeft: 'auto', flexShrink: 0 },
  agents: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, opacity: 0.42 },
  chip: {
    paddingHorizontal: 10,
    paddingVertical: 3,
    borderRadius: 12,
    overflow: 'hidden',
    backgroundColor: colors.border,
  },
}));
