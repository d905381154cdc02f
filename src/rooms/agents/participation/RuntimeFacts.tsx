import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import { Text } from '@/ui/Text';
import { type RoomAgentSnapshot, roomAgentRuntime } from './roomAgentSnapshot';

export function RuntimeFacts({ data }: { data: RoomAgentSnapshot }) {
  const { t } = useTranslation();
  const { agentType, workDir, sessionMode } = data.session;
  const model = roomAgentRuntime(data).model ?? t('agents_default_model');
  return (
    <View style={styles.facts}>
      <Text step="metadata" tone="secondary" style={styles.note}>
        {t('agent_participation_runtime_note')}
      </Text>
      <Text selectable step="secondary">
        {`${getAgentDisplayName(agentType)} · ${model}`}
      </Text>
      <Text selectable step="secondary">
        {workDir}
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
