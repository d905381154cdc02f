/*
 * Lists the agents it is given, each with its avatar and, if known, its participation in the room.
 * It neither filters nor sorts, so the caller decides whose agents appear and in which order.
 */
import { useTranslation } from 'react-i18next';
import type { RoomMember } from '@/model/room/room';
import { MemberAvatar } from '@/rooms/members/MemberAvatar';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { getRoomMemberParticipation } from '@/rooms/roomMemberRules';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';

interface Props {
  agents: readonly RoomMember[];
  /** Absent if the person may not add agents. */
  onAdd?: () => void;
  /**
   * Not called for an agent without an identity: its row can be pressed, but nothing happens.
   */
  onOpen(agentIdentityId: string): void;
}

/**
 * Without `onAdd` the section has no button, and without agents a single secondary row says so.
 */
export function OwnAgents({ agents, onAdd, onOpen }: Props) {
  const { t } = useTranslation();
  return (
    <Section
      title={t('spaces_my_agents')}
      action={
        onAdd && (
          <DesktopIconButton
            icon="add"
            tone="brand"
            label={t('spaces_add_agent')}
            onPress={onAdd}
            testID="desktop-room-add-agent"
          />
        )
      }
    >
      {agents.length === 0 && <Row titleTone="secondary" title={t('spaces_my_agents_empty')} />}
      {agents.map((agent) => {
        // Also forms the end of the translation key, so each value needs its own text. Without a
        // value the row has no status label.
        const participation = getRoomMemberParticipation(agent);
        return (
          <Row
            key={agent.id}
            title={agent.displayAlias}
            leading={<MemberAvatar member={agent} size={32} />}
            trailing={
              participation && (
                <RoomAgentStatusLabel
                  participation={participation}
                  label={t(`spaces_agent_status_full_${participation}`)}
                />
              )
            }
            onPress={() => agent.agentIdentityId && onOpen(agent.agentIdentityId)}
            testID={`desktop-room-agent-${agent.agentIdentityId}`}
          />
        );
      })}
    </Section>
  );
}
