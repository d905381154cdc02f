import { createStore } from 'zustand/vanilla';
import type { RoomMember } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { changeAndEndWork } from '@/rooms/agents/workInRoom';
import { type ChangeFailure, changeFailure } from '@/rooms/settings/changeFailure';
import { attempt, type RoomChangePorts } from '@/rooms/settings/roomPagePorts';

interface Ports extends RoomChangePorts<'removeMember'> {
  confirm(member: RoomMember): Promise<boolean>;
  onRemoved(memberId: string): void;
  onFailed(failure: ChangeFailure): void;
}

/** The members that remain after one was removed. Removing a person also removes their agents. */
export const withoutMember = (members: readonly RoomMember[], memberId: string): RoomMember[] =>
  members.filter(
    ({ id, parentHumanMembershipId: parent }) => id !== memberId && parent !== memberId,
  );

export const isRemovable = ({ principalType, role }: RoomMember): boolean =>
  principalType === 'agent' || role !== 'owner';

/** Lets the owner remove members, one at a time. The state is the id of the member being removed. */
export function createMemberRemoval(roomId: string, ports: Ports) {
  const store = createStore<string | null>()(() => null);
  let isBusy = false;

  return {
    ...readable(store),

    async remove(member: RoomMember): Promise<void> {
      if (isBusy) return;
      isBusy = true;
      if (await ports.confirm(member)) {
        store.setState(member.id);
        const request = () =>
          changeAndEndWork([member], () => ports.removeMember(roomId, member.id));
        await attempt(
          ports,
          request,
          () => ports.onRemoved(member.id),
          (error) => ports.onFailed(changeFailure(error)),
        );
        store.setState(null);
      }
      isBusy = false;
    },
  };
}
