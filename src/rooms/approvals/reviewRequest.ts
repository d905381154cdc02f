import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import type { ReadList } from '@/model/read/answers';
import type { RoomJoinApplication, RoomMember } from '@/model/room/room';
import { findOwnMembership } from '@/model/room/roomMembership';

interface Client {
  reviewJoinRequest(roomId: string, id: string, decision: 'approve' | 'reject'): Promise<void>;
  listPendingJoinRequests(roomId: string): Promise<ReadList<RoomJoinApplication>>;
  listMembers(roomId: string): Promise<ReadList<RoomMember>>;
}

/**
 * Answers a request to join a room. Another device may have answered the request first, or the applicant may have
 * withdrawn it. If this led to another result than the person wants, returns the text that says so.
 */
export async function reviewRequest(
  client: Client,
  roomId: string,
  { id, applicant }: RoomJoinApplication,
  decision: 'approve' | 'reject',
): Promise<'spaces_request_already_joined' | 'spaces_request_already_over' | null> {
  try {
    await client.reviewJoinRequest(roomId, id, decision);
    return null;
  } catch (error) {
    if (isUnconfirmed(error)) throw error;
    const refuse = () => {
      throw error;
    };
    // The members are read last. Otherwise, a request that is approved between the two answers would seem rejected.
    const pending = await client.listPendingJoinRequests(roomId).catch(refuse);
    if (pending.dropped || pending.some((request) => request.id === id)) throw error;
    const members = await client.listMembers(roomId).catch(refuse);
    const isMember = !!findOwnMembership(members, applicant.id);
    if (isMember) return decision === 'reject' ? 'spaces_request_already_joined' : null;
    if (members.dropped) throw error;
    return decision === 'approve' ? 'spaces_request_already_over' : null;
  }
}
