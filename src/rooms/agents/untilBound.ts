import { isDenied } from '@/model/failure/apiErrorStatus';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import { wasNotSent } from '@/model/machine/machineAnswer';
import type { RoomActivationMode } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { UNKNOWN_RESULT } from '@/rooms/agents/managedBinding';
import { concernsRoom } from '@/rooms/concernsRoom';
import { isBound } from '@/rooms/roomMemberRules';
import type { RequestMachine } from '@/sync/account/accountRuntime';
import type { RoomAgentPorts } from './roomAgentPorts';

export interface BoundRoomAgent {
  sessionId: string;
  memberId: string;
  bindingId: string;
}

interface WantedBinding {
  roomId: string;
  /** The session that the agent is to use in the room. */
  kivoSessionId: string;
  /** Not set if the agent keeps its mode. */
  activationMode?: RoomActivationMode;
}

/** Asks the service for the wanted binding. Resolves to null if there is none. */
async function findBinding(
  { isSignedIn, rooms }: RoomAgentPorts,
  { roomId, kivoSessionId: sessionId, activationMode }: WantedBinding,
): Promise<BoundRoomAgent | null> {
  if (!isSignedIn()) return null;
  const [members, binding] = await Promise.all([
    rooms.listMembers(roomId),
    rooms.getSessionBinding(sessionId),
  ]);
  const member = members.find(({ ownBinding }) => ownBinding?.kivoSessionId === sessionId);
  const isWanted =
    binding?.room.id === roomId &&
    isBound(binding) &&
    (!activationMode || binding.activationMode === activationMode);
  return member && isWanted ? { sessionId, memberId: member.id, bindingId: binding.id } : null;
}

/**
 * The sessions that a machine may have been asked to bind. A repeated action uses the session of the first attempt again,
 * because the first attempt may have worked although its answer was lost.
 */
const requestedSessions = new Set<string>();

/**
 * Lets a machine bind an agent's session to a room, and waits until that is done. The machine's
 * answer may take two minutes, or may be lost although the agent has joined. The service is
 * therefore also asked for the binding: at every event of the room, and when the request has failed.
 */
export async function untilBound<Answer>(
  ports: RoomAgentPorts,
  wanted: WantedBinding,
  request: (send: RequestMachine) => Promise<Answer>,
): Promise<Answer | BoundRoomAgent> {
  const find = () =>
    findBinding(ports, wanted).catch((error) => {
      // A person who may not see the room has no agent in it, so the request has failed.
      if (isDenied(error)) return null;
      throw error;
    });
  let unsubscribe = () => {};
  const shown = new Promise<BoundRoomAgent>((resolve) => {
    unsubscribe = subscribeRoomEvents((news) => {
      if (!concernsRoom(news, wanted.roomId)) return;
      find().then(
        (bound) => bound && resolve(bound),
        () => {},
      );
    });
  });
  const change = ports.runtime.changeMachine(
    async (send): Promise<Answer | BoundRoomAgent> => request(send),
    { find },
  );
  try {
    return await Promise.race([change, shown]);
  } catch (error) {
    const unknown = (cause: unknown) => new Error(UNKNOWN_RESULT, { cause });
    if (!wasNotSent(error)) requestedSessions.add(wanted.kivoSessionId);
    if (isUnconfirmed(error)) throw unknown(error);
    if (!wasNotSent(error) || !requestedSessions.has(wanted.kivoSessionId)) throw error;
    // This request was not sent, but an earlier attempt may have worked.
    const bound = await find().catch((cause) => {
      throw unknown(cause);
    });
    if (!bound) throw error;
    return bound;
  } finally {
    unsubscribe();
  }
}
