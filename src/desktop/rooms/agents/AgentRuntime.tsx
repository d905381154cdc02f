import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import {
  type RoomAgentSnapshot,
  roomAgentRuntime,
} from '@/rooms/agents/participation/roomAgentSnapshot';
import { DesktopRow } from '@/ui/desktop/DesktopRow';
import { DesktopSection } from '@/ui/desktop/DesktopSection';
import { Text } from '@/ui/Text';

/** How the agent's conversation runs. Draws nothing while that is as the agent is set. */
export function AgentRuntime({ data }: { data: RoomAgentSnapshot }) {
  const { t } = useTranslation();
  const [expanded, setExpanded] = useState(false);
  const { model, different } = roomAgentRuntime(data);
  const { agentType, workDir, sessionMode } = data.session;
  if (!different) return null;
  return (
    <DesktopSection>
      <DesktopRow
        label={t('agent_participation_current_runtime')}
        expanded={expanded}
        onPress={() => setExpanded(!expanded)}
      />
      {expanded && (
        <View style={styles.facts}>
          <Text step="desktop.metadata" tone="secondary">
            {t('agent_participation_runtime_note')}
          </Text>
          <Text selectable step="desktop.body">
            {`${getAgentDisplayName(agentType)} · ${model ?? t('agents_default_model')}`}
          </Text>
          <Text selectable step="desktop.body">
            {workDir}
          </Text>
          <Text step="desktop.body">
            {t(sessionMode === 'manager' ? 'session_mode_manager' : 'session_mode_standard')}
          </Text>
        </View>
      )}
    </DesktopSection>
  );
}

const styles = StyleSheet.create({ facts: { gap: 4, paddingHorizontal: 12, paddingBottom: 12 } });
