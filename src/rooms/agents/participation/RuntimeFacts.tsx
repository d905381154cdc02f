import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import { Text } from '@/ui/Text';
import { type RoomAgentSnapshot, roomAgentRuntime } from './roomAgentSnapshot';

interface Props {
  data: RoomAgentSnapshot;
  /** Uses the smaller type of a desktop's rows. */
  desktop?: boolean;
}

/** With which program, model and folder the agent's conversation in the room runs. */
export function RuntimeFacts({ data, desktop }: Props) {
  const { t } = useTranslation();
  const { agentType, workDir, sessionMode } = data.session;
  const model = roomAgentRuntime(data).model ?? t('agents_default_model');
  const step = desktop ? 'desktop.body' : 'secondary';
  return (
    <View style={styles.facts}>
      <Text step={desktop ? 'desktop.metadata' : 'metadata'} tone="secondary" style={styles.note}>
        {t('agent_participation_runtime_note')}
      </Text>
      <Text selectable step={step}>
        {`${getAgentDisplayName(agentType)} · ${model}`}
      </Text>
      <Text selectable step={step}>
        {workDir}
      </Text>
      <Text step={step}>
        {t(sessionMode === 'manager' ? 'session_mode_manager' : 'session_mode_standard')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  facts: { gap: 4, paddingHorizontal: 16, paddingBottom: 16 },
  note: { marginBottom: 4 },
});
