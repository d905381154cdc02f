import { router } from 'expo-router';
import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { agentHref } from '@/agents/agentRoutes';
import { describeAgentDeletion } from '@/agents/describeAgentDeletion';
import type { RelayPhase } from '@/machines/presence/machinePresentation';
import type { Agent } from '@/model/agent/agent';
import { ListItemActionsModal } from '@/ui/list/ListItemActions';
import { SwipeRow } from '@/ui/list/SwipeRow';
import { StatusDot } from '@/ui/status/StatusDot';
import { getPinnedSurfaceColor, getPressedSurfaceColor } from '@/ui/theme/rowSurfaces';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { AgentLine } from './AgentLine';
import type { AgentList } from './agentList';
import { useAgentRow } from './useAgentRow';

interface Props {
  agent: Agent;
  list: Pick<AgentList, 'togglePin' | 'remove'>;
  relayPhase: RelayPhase;
}

export const AgentListRow = memo(DrawnRow);

function DrawnRow({ agent, list, relayPhase }: Props) {
  const styles = useStyles();
  const { colors, isDark } = useTheme();
  const { t } = useTranslation();
  const [menu, setMenu] = useState<'actions' | 'delete' | null>(null);
  const { id, displayName: name, pinnedAt } = agent;
  const { isOffline, hasUnread, question, rooms, spoken } = useAgentRow(agent, relayPhase);

  return (
    <>
      <SwipeRow
        id={id}
        accessibilityLabel={spoken}
        onPress={() => router.navigate(agentHref(id))}
        onLongPress={() => setMenu('actions')}
        onDelete={() => setMenu('delete')}
        deleteLabel={t('agents_delete')}
        backgroundColor={pinnedAt ? getPinnedSurfaceColor(colors, isDark) : undefined}
        pressedColor={getPressedSurfaceColor(colors, isDark)}
        style={styles.row}
        testID={`agent-list-item-${id}`}
      >
        <AgentLine
          agent={agent}
          isOffline={isOffline}
          rooms={rooms}
          question={question}
          avatarSize={44}
          nameStep="body"
          nameStyle={styles.name}
          roomsStep="secondary"
        />
        {hasUnread && (
          <StatusDot label={t('agents_unread')} size={8} testID={`agent-list-${id}-unread`} />
        )}
        <View style={styles.separator} />
      </SwipeRow>
      <ListItemActionsModal
        visible={menu !== null}
        mode={menu ?? 'actions'}
        title={name}
        pinLabel={t(pinnedAt ? 'agents_unpin' : 'agents_pin')}
        deleteLabel={t('agents_delete')}
        describeDeletion={() =>
          describeAgentDeletion(t, agent, t('agents_delete_named_confirm', { name }))
        }
        cancelLabel={t('cancel')}
        onClose={() => setMenu(null)}
        onTogglePin={() => list.togglePin(agent)}
        onDelete={() => list.remove(agent)}
      />
    </>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: 66,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
  },
  name: { fontWeight: '500' },
  separator: {
    position: 'absolute',
    left: 72,
    right: 0,
    bottom: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors.border,
  },
}));
