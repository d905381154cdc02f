import { useTranslation } from 'react-i18next';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import type { CompactAgentParticipation } from '@/model/room/roomAgents';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { useTheme } from '@/ui/theme/theme';
import { getRoomAgentStatusPresentation } from './roomMemberRules';

interface Props {
  participation: CompactAgentParticipation | null | undefined;
  /** Shown instead of the status's own text. */
  label?: string;
  style?: StyleProp<ViewStyle>;
}

/** Says when an agent answers in a room, for instance only when it is mentioned. */
export function RoomAgentStatusLabel({ participation, label, style }: Props) {
  const { t } = useTranslation();
  const { icon, labelKey, colorToken } = getRoomAgentStatusPresentation(participation);
  const ink = { color: useTheme().colors[colorToken] };
  return (
    <View style={[styles.label, style]}>
      <Icon name={icon} size={metrics.status.icon} style={[styles.icon, ink]} />
      <Text step={metrics.status.step} numberOfLines={1} style={[styles.words, ink]}>
        {label ?? t(labelKey)}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  label: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 4 },
  icon: { width: 18, textAlign: 'center' },
  words: { flexShrink: 1 },
});
