/*
 * Draws the header of a room's workspace from its state and passes every action to the callbacks.
 * The title is a switcher between the room and its agents, or a plain button while there is no
 * room or no agent. The button at the end opens the details of either the room or the active
 * agent.
 */
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet } from 'react-native';
import { RoomHeaderTitle } from '@/rooms/transcript/RoomHeaderTitle';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import type { RoomWorkspaceState } from './roomWorkspace';
import { getRoomWorkspaceHeaderDetailsTarget } from './roomWorkspacePages';
import { WorkspaceSwitcher } from './WorkspaceSwitcher';

interface Props {
  state: RoomWorkspaceState;
  onBack(): void;
  onSelect(sessionId: string | null): void;
  onOpenDetails(target: 'room' | 'agent'): void;
}

export function RoomWorkspaceHeader({ state, onBack, onSelect, onOpenDetails }: Props) {
  const { t } = useTranslation();
  const { room, members, agents, activeSessionId, activeAgent } = state;
  // Shows no count until the members are loaded, instead of "0".
  const count = members.length || null;
  // For a removed agent, the target is worked out as if no session were active, although the
  // switcher still gets the real `activeSessionId`.
  const managedSessionId = activeAgent?.isRemoved ? null : activeSessionId;
  const target = getRoomWorkspaceHeaderDetailsTarget(false, managedSessionId);
  // The title leads to the room's details even while an agent is active; only the trailing button
  // follows `target`.
  const openRoomDetails = () => onOpenDetails('room');

  const title =
    room && agents.length > 0 ? (
      <WorkspaceSwitcher
        agents={agents}
        activeSessionId={activeSessionId}
        onSelect={onSelect}
        roomName={room.name}
        memberCount={count}
        onOpenDetails={openRoomDetails}
      />
    ) : (
      <Pressable
        role="button"
        aria-label={t('spaces_details_accessibility')}
        disabled={!room}
        onPress={openRoomDetails}
        style={styles.title}
        testID="room-title"
      >
        <RoomHeaderTitle name={room?.name ?? t('workspace_spaces')} count={count} />
      </Pressable>
    );
  // Without a room there are no details to open, so the button is left out and the plain title is
  // disabled.
  const details = room && (
    <HeaderIconButton
      icon="ellipsis-horizontal"
      label={t(target === 'agent' ? 'agent_participation_title' : 'spaces_details_accessibility')}
      onPress={() => onOpenDetails(target)}
      testID="room-details"
    />
  );
  return <AppPageHeader title={title} onBack={onBack} trailing={details} />;
}

const styles = StyleSheet.create({
  title: {
    flex: 1,
    alignSelf: 'stretch',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
  },
});
