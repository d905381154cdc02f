import { type ReactNode, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { onConversationUse, sideBySide } from '@/chat/composer/field/pageConversations';
import type { RoomWorkspaceAgent } from '@/rooms/workspace/roomWorkspacePages';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { nextChoiceIndex } from '@/ui/desktop/menu/menuRules';
import { keepsWindow, movesWindow } from '@/ui/desktop/windowDrag';
import { DESKTOP_WORKSPACE_HEADER_HEIGHT } from '@/ui/desktop/workspaceMetrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useLatest } from '@/ui/useLatest';
import { DesktopRoomTab } from './DesktopRoomTab';
import { DesktopSplitResizeHandle } from './DesktopSplitResizeHandle';
import { useDesktopSplitWidth } from './useDesktopSplitWidth';

interface Props {
  accountId: string;
  width: number;
  isSplit: boolean;
  /** Shown above the room's pane if an agent's pane is open beside it. */
  roomHeader: ReactNode;
  roomTitle: string;
  /** Both panes stay mounted when the layout changes. */
  roomPane: ReactNode;
  agentPane: ReactNode;
  agents: readonly RoomWorkspaceAgent[];
  /** The agent whose chat is shown; null for the room's own conversation. */
  shownAgent: RoomWorkspaceAgent | null;
  onSelect(sessionId: string | null): void;
  /** Called when the person uses the pane of an agent, or for null the room's. */
  onUse(sessionId: string | null): void;
  /** Opens the details of the agent, or for null those of the room. */
  onOpenDetails(agent: RoomWorkspaceAgent | null): void;
}

/** A room's conversation and the person's agents in it: side by side, or one at a time behind tabs. */
export function DesktopRoomWorkspace(props: Props) {
  const { accountId, width, isSplit, roomTitle, agents, shownAgent, onSelect } = props;
  const { t } = useTranslation();
  const styles = useStyles();
  const split = useDesktopSplitWidth(accountId, 'roomSplitWidth', width);
  const tabs = useRef<View>(null);
  const roomWidth = isSplit ? { width: split.width } : styles.fills;

  /** The arrow keys only move the focus, because each chat that opens sends requests to its machine. */
  function onKeyDown(event: { key: string; preventDefault(): void; stopPropagation(): void }) {
    const list = tabs.current as unknown as HTMLElement;
    const choices = [...list.querySelectorAll<HTMLElement>('[role=tab]')];
    const current = choices.indexOf(document.activeElement as HTMLElement);
    const next = nextChoiceIndex(event.key, current, choices.length);
    if (next === null) return;
    event.preventDefault();
    event.stopPropagation();
    choices[next]?.focus();
  }

  return (
    <View style={styles.fills} testID="desktop-room-workspace">
      <View {...movesWindow} style={styles.header}>
        {isSplit && <View style={roomWidth}>{props.roomHeader}</View>}
        <View style={[styles.agentHeader, isSplit && styles.right]}>
          <View
            ref={tabs}
            role="tablist"
            {...keepsWindow}
            {...{ onKeyDown }}
            style={styles.tabs}
            testID="desktop-room-agent-tabs"
          >
            {!isSplit && (
              <DesktopRoomTab
                name={roomTitle}
                selected={!shownAgent}
                onPress={() => onSelect(null)}
                testID="desktop-room-tab-public"
              />
            )}
            {agents.map((agent) => (
              <DesktopRoomTab
                key={agent.sessionId}
                name={agent.name}
                agent={agent}
                selected={agent === shownAgent}
                onPress={() => onSelect(agent.sessionId)}
                testID={`desktop-room-tab-${agent.sessionId}`}
              />
            ))}
          </View>
          <View {...keepsWindow}>
            <DesktopIconButton
              icon="ellipsis-horizontal"
              label={t('more')}
              onPress={() => props.onOpenDetails(shownAgent?.isRemoved ? null : shownAgent)}
              testID="desktop-room-more"
            />
          </View>
        </View>
      </View>
      <View {...(isSplit && sideBySide)} style={styles.panes}>
        <Pane style={roomWidth} isShown={isSplit || !shownAgent} onUse={() => props.onUse(null)}>
          {props.roomPane}
        </Pane>
        <Pane
          style={[styles.fills, isSplit && styles.right]}
          isShown={isSplit || !!shownAgent}
          onUse={() => shownAgent && props.onUse(shownAgent.sessionId)}
        >
          {props.agentPane}
        </Pane>
      </View>
      {isSplit && <DesktopSplitResizeHandle key={`${accountId} ${width}`} {...split} />}
    </View>
  );
}

interface PaneProps {
  isShown: boolean;
  style: object;
  children: ReactNode;
  onUse(): void;
}

function Pane({ isShown, style, children, onUse }: PaneProps) {
  const pane = useRef<View>(null);
  const latest = useLatest(onUse);
  useEffect(
    () =>
      onConversationUse((view) => {
        if ((pane.current as unknown as HTMLElement).contains(view)) latest()();
      }),
    [latest],
  );
  return (
    <View ref={pane} aria-hidden={!isShown} style={[style, !isShown && hidden]}>
      {children}
    </View>
  );
}

const hidden = { display: 'none' } as const;

const useStyles = themedStyles((colors) => ({
  fills: { flex: 1, minWidth: 0 },
  header: {
    height: DESKTOP_WORKSPACE_HEADER_HEIGHT,
    flexDirection: 'row',
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
  },
  agentHeader: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
    paddingLeft: 8,
    paddingRight: 4,
  },
  right: { borderLeftWidth: StyleSheet.hairlineWidth, borderColor: colors.groupedSeparator },
  tabs: { flexShrink: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 4 },
  panes: { flex: 1, minHeight: 0, flexDirection: 'row' },
}));
