import { createStore } from 'zustand/vanilla';
import type { RoomJoinPolicy } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import type { GuestRoomClient } from '@/web/room/guestRoomClient';

interface RoomInvitationState {
  /** Empty if there is no link to share. */
  url: string;
  loading: boolean;
}

/** The invitation link in the room's menu. It is loaded each time the menu opens. */
export function createRoomInvitation(
  client: Pick<GuestRoomClient, 'invitation'>,
  onJoinPolicy: (policy: RoomJoinPolicy) => void,
) {
  const store = createStore<RoomInvitationState>(() => ({ url: '', loading: true }));
  let request = new AbortController();

  /**
   * Cancels the running request. Otherwise, a browser may delay the next request to the same
   * address until the running one has ended.
   */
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
