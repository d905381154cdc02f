import { createStore } from 'zustand/vanilla';
import type { OpenWork } from '@/chat/ending/conversationEnd';
import { currentOnly } from '@/model/async/currentOnly';
import { withKnownRecords } from '@/model/read/answers';
import type { RoomJoinApplication, RoomJoinPolicy, RoomPatch } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { reviewRequest } from '@/rooms/approvals/reviewRequest';
import { mayChangeRequests } from '@/rooms/approvals/watchRoomApprovals';
import type { RoomChanges } from '@/sync/account/clients/roomAccountClient';
import { type ChangeFailure, changeFailure } from './changeFailure';
import { leaveAfterQuestion } from './leaveAfterQuestion';
import { attempt, type RoomChangePorts } from './roomPagePorts';

interface RoomAdministrationState {
  requests: RoomJoinApplication[];
  loading: boolean;
  /** The running action. Only one runs at a time. */
  running: 'change' | 'review' | 'dissolve' | null;
  failure: 'spaces_manage_load_failed' | ChangeFailure | null;
  /** The chosen join policy, shown instead of the room's until the service has answered. */
  pickedPolicy: RoomJoinPolicy | null;
}

type Calls =
  'listPendingJoinRequests' | 'listMembers' | 'reviewJoinRequest' | 'updateRoom' | 'deleteRoom';

interface Ports extends RoomChangePorts<Calls> {
  /** Called with the number of people who wait for approval. */
  onCounted(count: number): void;
  onRoomUpdated(patch: RoomPatch): void;
  onDissolved(): void;
}

/**
 * The actions of a room's owner: changing who may join, reviewing requests to join, and dissolving
 * the room.
 */
export function createRoomAdministration(roomId: string, ports: Ports) {
  const store = createStore<RoomAdministrationState>()(() => ({
    requests: [],
    loading: true,
    running: null,
    failure: null,
    pickedPolicy: null,
  }));
  const { getState, setState } = store;
  const loads = currentOnly(ports.isCurrent);
  let stop = () => {};

  function show(requests: RoomJoinApplication[]): void {
    setState({ requests });
    ports.onCounted(requests.length);
  }

  async function load(): Promise<void> {
    const isWanted = loads.begin();
    const listed = await ports.listPendingJoinRequests(roomId).catch(() => null);
    if (!isWanted()) return;
    if (listed) show(withKnownRecords(listed, getState().requests));
    setState({ loading: false, failure: listed ? null : 'spaces_manage_load_failed' });
  }

  async function run(
    begun: Pick<RoomAdministrationState, 'running'> & Partial<RoomAdministrationState>,
    action: () => Promise<unknown>,
  ): Promise<void> {
    if (getState().running) return;
    setState(begun);
    await action();
    setState({ running: null, pickedPolicy: null });
  }

  return {
    ...readable(store),
    load,

    start(): Promise<void> {
      const follow = subscribeRoomEvents(
        (news) => void (mayChangeRequests(news, roomId) && load()),
      );
      stop = endAll(follow, loads.cancel);
      return load();
    },

    stop: () => stop(),

    change: (changes: Omit<RoomChanges, 'name'>) =>
      run({ running: 'change', pickedPolicy: changes.joinPolicy ?? null }, () =>
        attempt(
          ports,
          () => ports.updateRoom(roomId, changes),
          (patch) => {
            if (getState().failure !== 'spaces_manage_load_failed') setState({ failure: null });
            ports.onRoomUpdated(patch);
          },
          (error) => setState({ failure: changeFailure(error) }),
        ),
      ),

    review: (request: RoomJoinApplication, decision: 'approve' | 'reject') =>
      run({ running: 'review' }, () =>
        attempt(
          ports,
          () => reviewRequest(ports, roomId, request, decision),
          (otherResult) => {
            if (otherResult) ports.tell(otherResult);
            show(getState().requests.filter(({ id }) => id !== request.id));
            return load();
          },
          (error) => {
            ports.tell(changeFailure(error));
            void load();
          },
        ),
      ),

    dissolve: (confirm: (openWork: OpenWork) => Promise<boolean>) =>
      run({ running: 'dissolve' }, () =>
        leaveAfterQuestion(
          roomId,
          ports,
          confirm,
          () => ports.deleteRoom(roomId),
          ports.onDissolved,
        ),
      ),
  };
}
