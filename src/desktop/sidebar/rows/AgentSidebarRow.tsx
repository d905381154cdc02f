import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType } from 'react-native';
import { AgentAvatar } from '@/agents/AgentAvatar';
import {
  formatAgentRoomParticipationCompact,
  getAgentRoomParticipationSummary,
} from '@/agents/list/agentListRules';
import { describeAgent, participationTone } from '@/agents/list/describeAgent';
import type { Agent } from '@/model/agent/agent';
import { isAgentRuntimeOffline } from '@/model/room/roomAgents';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  agent: Agent;
  active: boolean;
  onPress(): void;
}

export function AgentSidebarRow({ agent, active, onPress }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { displayName: name } = agent;
  const isOffline = isAgentRuntimeOffline(agent.availability);
  const rooms = getAgentRoomParticipationSummary(agent.sessions);
  return (
    <Pressable
      role="button"
      accessibilityLabel={describeAgent(t, name, isOffline, rooms)}
      aria-selected={active}
      onPress={onPress}
      style={({ hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.row,
        hovered && styles.lit,
        active && styles.active,
      ]}
      testID={`sidebar-agent-${agent.id}`}
    >
      <AgentAvatar name={name} avatar={agent.avatar} size={20} offline={isOffline} />
      <Text
        step="desktop.sidebarRoomTitle"
        tone={isOffline ? 'secondary' : 'primary'}
        numberOfLines={1}
        style={styles.name}
      >
        {name}
      </Text>
      <Text
        step="desktop.metadata"
        tone={participationTone(rooms)}
        numberOfLines={1}
        style={styles.rooms}
      >
        {formatAgentRoomParticipationCompact(rooms)}
      </Text>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: 40,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    marginHorizontal: 8,
    paddingHorizontal: 8,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
    outlineOffset: -1,
  },
  lit: { backgroundColor: colors.surfaceHover },
  active: { backgroundColor: colors.selectionBackground },
  name: { flex: 1 },
  rooms: { maxWidth: '45%', fontVariant: ['tabular-nums'] },
}));
