import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, View } from 'react-native';
import { describeAgentDeletion } from '@/agents/describeAgentDeletion';
import { AgentLine } from '@/agents/list/AgentLine';
import { useAgentRow } from '@/agents/list/useAgentRow';
import type { RelayPhase } from '@/machines/presence/machinePresentation';
import type { Agent } from '@/model/agent/agent';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { ListItemActionsModal } from '@/ui/list/ListItemActions';
import { StatusDot } from '@/ui/status/StatusDot';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  agent: Agent;
  relayPhase: RelayPhase;
  onOpen(): void;
  onPin(): void;
  onDelete(): void;
}

export function DesktopAgentRow({ agent, relayPhase, onOpen, onPin, onDelete }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { isOffline, hasUnread, question, rooms, spoken } = useAgentRow(agent, relayPhase);
  const { id, displayName: name, pinnedAt } = agent;
  const [isMenuOpen, setMenuOpen] = useState(false);
  const more = useRef<View>(null);
  return (
    <View style={[styles.row, !!pinnedAt && styles.highlighted]}>
      <Pressable
        role="button"
        accessibilityLabel={spoken}
        onPress={onOpen}
        style={({ hovered, pressed }: PressableStateCallbackType & { hovered?: boolean }) => [
          styles.agent,
          (hovered || pressed) && styles.highlighted,
        ]}
        testID={`desktop-agent-${id}`}
      >
        <AgentLine
          agent={agent}
          isOffline={isOffline}
          rooms={rooms}
          question={question}
          avatarSize={40}
          nameStep="desktop.body"
          roomsStep="desktop.metadata"
        />
        {hasUnread && <StatusDot label={t('agents_unread')} size={8} />}
      </Pressable>
      <DesktopIconButton
        buttonRef={more}
        icon="ellipsis-horizontal"
        label={`${t('more')} · ${name}`}
        onPress={() => setMenuOpen(true)}
        testID={`desktop-agent-more-${id}`}
      />
      <ListItemActionsModal
        visible={isMenuOpen}
        mode="actions"
        title={name}
        pinLabel={t(pinnedAt ? 'agents_unpin' : 'agents_pin')}
        deleteLabel={t('agents_delete')}
        deleteConfirmTitle={t('agents_delete_title', { name })}
        describeDeletion={() => describeAgentDeletion(t, agent)}
        cancelLabel={t('cancel')}
        anchorRef={more}
        onClose={() => setMenuOpen(false)}
        onTogglePin={onPin}
        onDelete={onDelete}
      />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingRight: 8,
    borderTopWidth: 1,
    borderColor: colors.border,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  agent: {
    flex: 1,
    minWidth: 0,
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    outlineColor: colors.brand,
    outlineOffset: -2,
  },
}));
