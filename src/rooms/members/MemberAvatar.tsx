import type { RoomMember } from '@/model/room/room';
import { getRoomMemberParticipation, isRoomAgentIdentityDimmed } from '@/rooms/roomMemberRules';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';

export const isMemberDimmed = (member: RoomMember): boolean =>
  isRoomAgentIdentityDimmed(getRoomMemberParticipation(member));

export function MemberAvatar({ member, size }: { member: RoomMember; size: number }) {
  return (
    <RoomIdentityAvatar
      name={member.displayAlias}
      avatar={member.avatar}
      agent={member.principalType === 'agent'}
      ownerAvatar={member.ownerAvatar}
      ownerName={member.ownerDisplayName}
      offline={isMemberDimmed(member)}
      size={size}
    />
  );
}
