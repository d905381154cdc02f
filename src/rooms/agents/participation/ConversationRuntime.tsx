import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { Text } from '@/ui/Text';
import { type RoomAgentSnapshot, roomAgentRuntime } from './roomAgentSnapshot';

/** How the agent's conversation in the room runs. Draws nothing while that is as the agent is set. */
export function ConversationRuntime({ data }: { data: RoomAgentSnapshot }) {
  const { t } = useTranslation();
  const [expanded, setExpanded] = useState(false);
  const { model, different } = roomAgentRuntime(data);
  const { agentType, workDir, sessionMode } = data.session;
  if (!different) return null;
  return (
    <Section>
      <Row
        title={t('agent_participation_current_runtime')}
        expanded={expanded}
        onPress={() => setExpanded(!expanded)}
        testID="participation-runtime"
      />
      {expanded && (
        <View style={styles.facts}>
          <Text step="metadata" tone="secondary" style={styles.note}>
            {t('agent_participation_runtime_note')}
          </Text>
          <Text step="secondary">
            {`${getAgentDisplayName(agentType)} · ${model ?? t('agents_default_model')}`}
          </Text>
          <Text step="secondary" selectable>
            {workDir}
          </Text>
          <Text step="secondary">
            {t(sessionMode === 'manager' ? 'session_mode_manager' : 'session_mode_standard')}
          </Text>
        </View>
      )}
    </Section>
  );
}

const styles = StyleSheet.create({
  facts: { gap: 4, paddingHorizontal: 16, paddingBottom: 16 },
  note: { marginBottom: 4 },
});
