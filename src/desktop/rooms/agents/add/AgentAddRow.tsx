import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, View } from 'react-native';
import type { Agent } from '@/model/agent/agent';
import type { RoomActivationMode } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { ROOM_ACTIVATION_MODES } from '@/rooms/agents/mode/workModes';
import { useAuthStore } from '@/service/sign-in/authStore';
import { Icon } from '@/ui/Icon';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  agent: Agent;
  inRoom: boolean;
  /** Only set if the agent is selected. */
  mode: RoomActivationMode | undefined;
  disabled: boolean;
  onToggle(): void;
  onMode(mode: RoomActivationMode): void;
}

/** An agent that can be selected. A selected agent also shows the choice of its work mode. */
export function AgentAddRow({ agent, inRoom, mode, disabled, onToggle, onMode }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const user = useAuthStore((auth) => auth.user);
  const isChecked = inRoom || !!mode;
  // The line below the name is not dimmed, because it explains why the agent can't be selected.
  const dimmed = (disabled || inRoom) && styles.disabled;
  return (
    <View style={styles.agent}>
      <Pressable
        role="checkbox"
        aria-checked={isChecked}
        accessibilityLabel={visibleName(agent.displayName)}
        disabled={disabled || inRoom}
        onPress={onToggle}
        testID={`desktop-agent-add-${agent.id}`}
        style={({ hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
          styles.choice,
          hovered && !disabled && !inRoom && styles.highlighted,
        ]}
      >
        <Icon
          name={isChecked ? 'checkbox' : 'square-outline'}
          size={20}
          tone={isChecked ? 'brand' : 'tertiary'}
          style={dimmed}
        />
        <RoomIdentityAvatar
          agent
          size={36}
          name={visibleName(agent.displayName)}
          avatar={agent.avatar}
          ownerAvatar={user?.avatar}
          ownerName={user?.name}
        />
        <View style={styles.words}>
          <Text step="desktop.body" numberOfLines={1} style={dimmed}>
            {visibleName(agent.displayName)}
          </Text>
          {inRoom || agent.description ? (
            <Text step="desktop.metadata" tone="secondary" numberOfLines={2}>
              {inRoom ? t('agents_room_existing') : agent.description}
            </Text>
          ) : null}
        </View>
      </Pressable>
      {mode && !inRoom && (
        <View role="radiogroup" aria-label={t('agent_mode_label')} style={styles.modes}>
          {ROOM_ACTIVATION_MODES.map((offered) => (
            <Mode
              key={offered}
              label={t(`spaces_agent_mode_${offered}`)}
              isChosen={offered === mode}
              disabled={disabled}
              onPress={() => onMode(offered)}
              testID={`desktop-agent-add-${agent.id}-${offered}`}
            />
          ))}
        </View>
      )}
    </View>
  );
}

interface ModeProps {
  label: string;
  isChosen: boolean;
  disabled: boolean;
  onPress(): void;
  testID: string;
}

function Mode({ label, isChosen, ...button }: ModeProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...button}
      role="radio"
      aria-checked={isChosen}
      accessibilityLabel={label}
      style={({ hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.mode,
        hovered && !button.disabled && styles.highlighted,
        isChosen && styles.chosen,
        button.disabled && styles.disabled,
      ]}
    >
      <Text step="desktop.control" tone={isChosen ? 'brand' : 'secondary'}>
        {label}
      </Text>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  agent: { marginTop: -1, borderTopWidth: 1, borderColor: colors.border },
  choice: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 14,
    paddingVertical: 8,
    outlineColor: colors.brand,
    outlineOffset: -2,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  disabled: { opacity: 0.6 },
  words: { flex: 1, minWidth: 0, gap: 1 },
  // Aligned with the agent's name.
  modes: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    paddingLeft: 94,
    paddingRight: 14,
    paddingBottom: 12,
  },
  mode: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: 16,
    borderColor: colors.groupedSeparator,
    outlineColor: colors.brand,
  },
  chosen: { borderColor: colors.brand, backgroundColor: colors.brandLight },
}));
