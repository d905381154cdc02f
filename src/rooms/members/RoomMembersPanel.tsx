import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Room, RoomMember } from '@/model/room/room';
import { readWorkInRoom } from '@/rooms/agents/workInRoom';
import { confirmMemberRemoval, tellRemovalFailed } from '@/rooms/confirmMemberRemoval';
import { groupRoomMembers } from '@/rooms/roomMemberRules';
import { accountPagePorts } from '@/rooms/settings/accountPagePorts';
import { Section } from '@/ui/list/Section';
import { LoadState } from '@/ui/status/LoadState';
import { useModel } from '@/ui/useModel';
import { MemberRow } from './MemberRow';
import { createMemberRemoval, isRemovable } from './memberRemoval';
import { RoomMemberProfileSheet } from './RoomMemberProfileSheet';

interface Props {
  room: Pick<Room, 'id' | 'name'>;
  members: readonly RoomMember[];
  currentUserId: string;
  canManage?: boolean;
  onRemoved(memberId: string): void;
  reloadRoom(): void;
}

/** All members of a room: people, each followed by their agents. */
export function RoomMembersPanel(props: Props) {
  const { room, members, currentUserId, canManage, onRemoved, reloadRoom } = props;
  const { t } = useTranslation();
  const [openId, setOpenId] = useState<string | null>(null);
  const { id: roomId, name: roomName } = room;
  const [removingId, removal] = useModel(
    (latestRoomName) =>
      createMemberRemoval(roomId, {
        ...accountPagePorts(),
        confirm: async (member) =>
          confirmMemberRemoval(latestRoomName(), member, await readWorkInRoom([member])),
        onRemoved,
        reloadRoom,
        onFailed: tellRemovalFailed,
      }),
    [roomId, onRemoved, reloadRoom],
    { inputs: roomName },
  );
  const groups = groupRoomMembers(members, currentUserId);
  if (groups.length === 0) {
    const text = t('spaces_member_counts', { humans: 0, agents: 0 });
    return <LoadState state="empty" icon="people-outline" text={text} />;
  }

  return (
    <>
      <Section>
        {groups.flatMap(({ human, agents }) =>
          [human, ...agents].map((member) => (
            <MemberRow
              key={member.id}
              member={member}
              isLast={member === agents.at(-1)}
              isRemoving={member.id === removingId}
              onOpen={() => setOpenId(member.id)}
              onRemove={canManage && isRemovable(member) ? () => removal.remove(member) : undefined}
            />
          )),
        )}
      </Section>
      <RoomMemberProfileSheet
        roomId={roomId}
        members={members}
        currentUserId={currentUserId}
        member={members.find(({ id }) => id === openId)}
        onClose={() => setOpenId(null)}
      />
    </>
  );
}
