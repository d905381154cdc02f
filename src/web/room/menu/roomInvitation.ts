import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import type { RoomJoinPolicy } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import type { ScopedRoomClient } from '@/web/room/scopedRoomClient';

export interface RoomInvitationState {
  /** Empty when there is none to pass on. */
  url: string;
  loading: boolean;
}

/** The link that the menu shares, asked for anew whenever that opens. */
export function createRoomInvitation(
  client: Pick<ScopedRoomClient, 'invitation'>,
  onJoinPolicy: (policy: RoomJoinPolicy) => void,
) {
  const store = createStore<RoomInvitationState>(() => ({ url: '', loading: true }));
  const requests = currentOnly();

  async function load(): Promise<void> {
    const isWanted = requests.begin();
    store.setState({ url: '', loading: true });
    const invite = await client.invitation().catch(() => null);
    if (!isWanted()) return;
    if (invite?.joinPolicy) onJoinPolicy(invite.joinPolicy);
    const url = invite && invite.joinPolicy !== 'closed' ? invite.url : '';
    store.setState({ url, loading: false });
  }

  return { ...readable(store), load, start: load, stop: requests.cancel };
}
