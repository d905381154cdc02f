/*
 * Shows the user's own agents in a room, with a button for adding one and rows that open an
 * agent's settings or remove it. The members come from the parent and are not copied: a removal
 * goes through the model, which asks for confirmation and then hands the shortened list back to
 * the parent. Only the id of the agent being removed comes from the model's state.
 */
import { router } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Room, RoomMember } from '@/model/room/room';
import { accountRoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { addRoomAgentHref } from '@/rooms/agents/roomAgentRoutes';
import { tellAgentLimit } from '@/rooms/agents/tellAgentLimit';
import { confirmMemberRemoval, tellRemovalFailed } from '@/rooms/confirmMemberRemoval';
import { getRoomAgentCapacity } from '@/rooms/roomLimits';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import { roomAgentSettingsHref } from '@/rooms/workspace/roomAgentScope';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { createMyAgents } from './myAgents';
import { RoomAgentRow } from './RoomAgentRow';

interface Props {
  roomId: string;
  room: Room;
  members: readonly RoomMember[];
  currentUserId: string;
  /** False for a room that is dissolved, or that the person has left. */
  editable?: boolean;
  /**
   * Receives the whole remaining list, including the other people in the room, and not just the
   * user's agents.
   */
  onMembersUpdated(members: RoomMember[]): void;
}

/** The section of a room's information page that lists the user's own agents. */
export function RoomMyAgentsPanel(props: Props) {
  const { roomId, room, members, currentUserId, editable = true, onMembersUpdated } = props;
  const { t } = useTranslation();
  // The model reads `inputs()` again after the dialog and after the removal, so it sees the
  // members of that moment. They are not among the dependencies, because a new model would start
  // with an empty `removingId` in the middle of a removal.
  const [{ removingId }, myAgents] = useModel(
    (inputs) =>
      createMyAgents(accountRoomAgentPorts(currentUserId), roomId, inputs, {
        confirm: (...asked) => confirmMemberRemoval(inputs().roomName, ...asked),
        onFailed: tellRemovalFailed,
      }),
    [roomId, currentUserId],
    { inputs: { roomName: room.name, members, editable, onMembersUpdated } },
  );
  // The model uses the same rule to check, before it removes an agent, that it is still one of the
  // user's own.
  const agents = ownAgentsOf(members, currentUserId);

  function add(): void {
    // Worked out at the moment of the press, from the latest room and members. If the limit is
    // reached, the person is told the number and the page for adding agents stays closed.
    const { blockedReason, limits } = getRoomAgentCapacity({ room, members, currentUserId });
    if (blockedReason) tellAgentLimit(limits.maxAgentsPerMember);
    else router.navigate(addRoomAgentHref(roomId));
  }

  // Only the row being removed is disabled. The others still accept a swipe meanwhile, but
  // `remove` returns at once while another removal is running.
  return (
    <View style={styles.panel} testID="my-agents">
      <View style={styles.header}>
        <Text role="heading" step="metadata" tone="secondary" style={styles.title}>
          {t('spaces_my_agents')}
        </Text>
        {editable && (
          <View style={styles.add}>
            <HeaderIconButton
              icon="add"
              iconSize={22}
              label={t('spaces_add_agent')}
              onPress={add}
              testID="my-agents-add"
            />
          </View>
        )}
      </View>
      <Section>
        {agents.map((agent) => (
          <RoomAgentRow
            key={agent.id}
            agent={agent}
            editable={editable}
            removing={agent.id === removingId}
            onOpenSettings={() =>
              router.navigate(
                roomAgentSettingsHref(roomId, agents, currentUserId, agent.agentIdentityId),
              )
            }
            onRemove={() => myAgents.remove(agent)}
          />
        ))}
        {agents.length === 0 && <Row title={t('spaces_my_agents_empty')} titleTone="secondary" />}
      </Section>
    </View>
  );
}

/**
 * `flex: 1` on the title pushes the button to the right edge. The minimum height also holds when
 * the room is not editable and the button is missing.
 */
const styles = StyleSheet.create({
  panel: { marginTop: -12 },
  header: { minHeight: 44, flexDirection: 'row', alignItems: 'flex-end', paddingLeft: 16 },
  title: { flex: 1, paddingBottom: 8 },
  add: { marginRight: 4 },
});
