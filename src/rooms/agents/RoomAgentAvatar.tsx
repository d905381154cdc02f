import type { RoomMember } from '@/model/room';
import { getRoomMemberParticipation, isRoomAgentIdentityDimmed } from '@/rooms/roomMemberRules';
import { RoomIdentityAvatar } from '@/ui/Avatar';

export function RoomAgentAvatar({ member, size }: { member: RoomMember; size: number }) {
  return (
    <RoomIdentityAvatar
      agent
      name={member.displayAlias}
      avatar={member.avatar}
      ownerAvatar={member.ownerAvatar}
      ownerName={member.ownerDisplayName}
      offline={isRoomAgentIdentityDimmed(getRoomMemberParticipation(member))}
      size={size}
    />
  );
}
