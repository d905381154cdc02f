import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { CompactAgentParticipation } from '@/model/roomAgents';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme';

const LOOKS = {
  auto: { icon: 'chatbubble-ellipses-outline', colorToken: 'successText' },
  mention: { icon: 'at-circle-outline', colorToken: 'navigationSelected' },
  paused: { icon: 'pause-circle-outline', colorToken: 'warningText' },
} as const;

export const roomActivationModeToParticipation = (mode?: string): CompactAgentParticipation =>
  mode === 'auto_follow' ? 'auto' : mode === 'mention_only' ? 'mention' : 'paused';

/** When an agent answers in a room. */
export function RoomAgentStatusLabel({
  participation,
}: {
  participation: CompactAgentParticipation;
}) {
  const { t } = useTranslation();
  const { icon, colorToken } = LOOKS[participation];
  const ink = { color: useTheme().colors[colorToken] };
  return (
    <View style={styles.label}>
      <Icon name={icon} size={16} style={ink} />
      <Text step="secondary" numberOfLines={1} style={ink}>
        {t(`spaces_agent_status_${participation}`)}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({ label: { flexDirection: 'row', alignItems: 'center', gap: 4 } });
