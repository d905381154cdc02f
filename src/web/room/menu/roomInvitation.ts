import { createStore } from 'zustand/vanilla';
import type { RoomJoinPolicy } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import type { GuestRoomClient } from '@/web/room/guestRoomClient';

interface RoomInvitationState {
  /** Empty when there is none to pass on. */
  url: string;
  loading: boolean;
}

/** The link that the menu shares, asked for anew whenever that opens. */
export function createRoomInvitation(
  client: Pick<GuestRoomClient, 'invitation'>,
  onJoinPolicy: (policy: RoomJoinPolicy) => void,
) {
  const store = createStore<RoomInvitationState>(() => ({ url: '', loading: true }));
  let request = new AbortController();

  /** A browser lets the same question wait for its first answer, so a stuck one has to end. */
  const cancel = () => request.abort();

  async function load(): Promise<void> {
    cancel();
    request = new AbortController();
    const { signal } = request;
    store.setState({ url: '', loading: true });
    const invite = await client.invitation(signal).catch(() => null);
    if (signal.aborted) return;
    if (invite?.joinPolicy) onJoinPolicy(invite.joinPolicy);
    const url = invite && invite.joinPolicy !== 'closed' ? invite.url : '';
    store.setState({ url, loading: false });
  }

  return { ...readable(store), load, start: load, stop: cancel };
}
