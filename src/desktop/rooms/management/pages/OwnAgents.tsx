import { useTranslation } from 'react-i18next';
import type { RoomMember } from '@/model/room/room';
import { MemberAvatar } from '@/rooms/members/MemberAvatar';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { getRoomMemberParticipation } from '@/rooms/roomMemberRules';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { DesktopRow } from '@/ui/desktop/DesktopRow';
import { DesktopSection } from '@/ui/desktop/DesktopSection';

interface Props {
  agents: readonly RoomMember[];
  /** Absent where the person may add none. */
  onAdd?: () => void;
  onOpen(agentIdentityId: string): void;
}

export function OwnAgents({ agents, onAdd, onOpen }: Props) {
  const { t } = useTranslation();
  return (
    <DesktopSection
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
      {agents.length === 0 && <DesktopRow muted label={t('spaces_my_agents_empty')} />}
      {agents.map((agent) => {
        const participation = getRoomMemberParticipation(agent);
        return (
          <DesktopRow
            key={agent.id}
            label={agent.displayAlias}
            leading={<MemberAvatar member={agent} size={32} />}
            trailing={
              participation && (
                <RoomAgentStatusLabel
                  desktop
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
    </DesktopSection>
  );
}
