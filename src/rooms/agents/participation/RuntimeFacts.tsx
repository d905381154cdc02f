/*
 * Lists what the agent's session runs on: program and model, folder and owner, and the session
 * mode. Most of it is read from the snapshot's session; the model's label is looked up among the
 * models of the session's machine.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useSharedBy } from '@/machines/sharedBy';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { joinFacts } from '@/model/text/joinFacts';
import { getMachineAgentModels, modelInUse } from '@/projects/launch/agentModels';
import { Text } from '@/ui/Text';
import { type RoomAgentSnapshot, roomAgentRuntime } from './roomAgentSnapshot';

export function RuntimeFacts({ data }: { data: RoomAgentSnapshot }) {
  const { t } = useTranslation();
  // A sessionMode other than 'manager' is worded as the standard mode below.
  const { machineId, agentType, workDir, sessionMode } = data.session;
  const owner = useSharedBy(machineId);
  // The machine may be missing from the store, in which case the lookup is made with undefined.
  // Once it arrives, the selector runs again and the label can follow.
  const models = useMachinesStore(({ machines }) =>
    getMachineAgentModels(
      machines.find(({ id }) => id === machineId),
      agentType,
    ),
  );
  const { modelLabel } = modelInUse(models, roomAgentRuntime(data).model, t);
  return (
    <View style={styles.facts}>
      <Text step="metadata" tone="secondary" style={styles.note}>
        {t('agent_participation_runtime_note')}
      </Text>
      <Text selectable step="secondary">
        {`${getAgentDisplayName(agentType)} · ${modelLabel}`}
      </Text>
      <Text selectable step="secondary">
        {joinFacts(workDir, owner)}
      </Text>
      <Text step="secondary">
        {t(sessionMode === 'manager' ? 'session_mode_manager' : 'session_mode_standard')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  facts: { gap: 4, paddingHorizontal: 16, paddingBottom: 16 },
  note: { marginBottom: 4 },
});
