import { useTranslation } from 'react-i18next';
import { Pressable, View } from 'react-native';
import { AgentAvatar } from '@/agents/AgentAvatar';
import type { Agent } from '@/model/agent/agent';
import type { RoomActivationMode } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { Icon } from '@/ui/Icon';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  agent: Agent;
  inRoom: boolean;
  /** Undefined while the agent is not selected. */
  mode: RoomActivationMode | undefined;
  busy: boolean;
  disabled: boolean;
  onToggle(): void;
  onOpenModes(): void;
}

const LOOKS = {
  added: { label: 'agents_room_existing', icon: 'checkmark-circle', tone: 'muted' },
  selected: { label: 'agents_room_selected', icon: 'checkmark-circle', tone: 'brand' },
  free: { label: 'agents_room_select', icon: 'ellipse-outline', tone: 'tertiary' },
} as const;

/** An agent with a checkbox. A selected agent also shows its work mode. */
export function AgentChoice({ agent, inRoom, mode, busy, disabled, ...props }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { label, icon, tone } = LOOKS[inRoom ? 'added' : mode ? 'selected' : 'free'];
  return (
    <Section>
      <Pressable
        role="checkbox"
        accessibilityLabel={`${agent.displayName}, ${t(label)}`}
        aria-checked={inRoom || !!mode}
        aria-busy={busy}
        disabled={disabled || inRoom}
        onPress={props.onToggle}
        style={({ pressed }) => [styles.row, pressed && styles.pressed]}
        testID={`agent-choice-${agent.id}`}
      >
        <AgentAvatar name={agent.displayName} avatar={agent.avatar} size={44} />
        <View style={styles.words}>
          <Text step="listTitle" tone={inRoom ? 'secondary' : 'primary'} numberOfLines={1}>
            {visibleName(agent.displayName)}
          </Text>
          {inRoom && (
            <Text step="metadata" tone="secondary">
              {t(label)}
            </Text>
          )}
        </View>
        {busy ? <Spinner aria-hidden /> : <Icon name={icon} size={24} tone={tone} />}
      </Pressable>
      {mode && !inRoom && (
        <Row
          title={t('spaces_agent_work_mode')}
          value={t(`spaces_agent_mode_${mode}`)}
          valueWraps
          disabled={disabled}
          onPress={props.onOpenModes}
          testID={`agent-choice-${agent.id}-mode`}
        />
      )}
    </Section>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 12,
    outlineOffset: -2,
  },
  pressed: { backgroundColor: colors.surfaceHover },
  words: { flex: 1, gap: 2 },
}));
