import { randomUUID } from 'node:crypto';
import type { AuthUser } from '@/model/authUser';
import type {
  Room,
  RoomActivationMode,
  RoomListItem,
  RoomMember,
  RoomMessage,
  RoomMessageDraft,
  RoomMessagePage,
} from '@/model/room';
import type { Clock } from '../clock';
import { HttpError } from '../errors';
import type { Outbox } from '../outbox';
import type { RoomAttachmentFile, RoomView, StoredMember, StoredRoom } from './storedRoom';

/** Group conversations of people and their agents. */
export class Rooms {
  /** Rooms whose every request is refused, although they stay in the list. */
  readonly forbidden = new Set<string>();
  readonly files = new Map<string, RoomAttachmentFile>();
  private readonly rooms = new Map<string, StoredRoom>();

  constructor(
    private readonly clock: Clock,
    private readonly outbox: Outbox,
    private readonly beat: number,
    private readonly closed: AbortSignal,
  ) {}

  /** `firstSequence` lets a room begin beyond the range of ordinary numbers. */
  create(
    owner: AuthUser,
    input: Partial<Pick<StoredRoom, 'id' | 'name' | 'description' | 'visibility' | 'joinPolicy'>>,
    firstSequence = 1n,
  ): StoredRoom {
    const room: StoredRoom = {
      id: `room_${randomUUID()}`,
      name: '',
      description: '',
      status: 'active',
      visibility: 'private',
      joinPolicy: 'open',
      maxAgentsPerMember: 3,
      updatedAt: this.clock.next(),
      lastSequence: firstSequence - 1n,
      members: [],
      messages: [],
      sent: new Map(),
      views: new Map(),
      joinRequests: [],
      invite: { id: randomUUID(), version: 1 },
      browserSessions: [],
      ...input,
    };
    this.rooms.set(room.id, room);
    this.addPerson(room, owner, 'owner');
    this.announce(room, 'room.created');
    return room;
  }

  addPerson(room: StoredRoom, user: AuthUser, role: RoomMember['role'] = 'member'): StoredMember {
    const member: StoredMember = {
      id: `member_${randomUUID()}`,
      principalType: 'human',
      ownerUserId: user.id,
      parentHumanMembershipId: null,
      displayAlias: user.name,
      role,
      joinedAt: this.clock.next(),
      avatar: user.avatar ?? null,
    };
    room.members.push(member);
    room.views.set(user.id, {
      membershipStatus: 'active',
      pinnedAt: null,
      lastRead: room.lastSequence,
      historyFrom: 1n,
      muteRegularNotifications: false,
      muteMentionNotifications: false,
    });
    return member;
  }

  /** Somebody comes in by an invitation, and everybody hears of it. */
  admit(room: StoredRoom, user: AuthUser): void {
    this.announce(room, 'room.membership.updated', { entityId: this.addPerson(room, user).id });
  }

  /** Brings an agent into the room, or moves it to another session. */
  bindAgent(
    owner: AuthUser,
    agent: { id: string; displayName: string; description: string },
    request: { roomId: string; kivoSessionId: string; activationMode?: RoomActivationMode },
  ) {
    const room = this.visible(owner.id, request.roomId);
    const parent = this.membershipOf(room, owner.id);
    let member = room.members.find((known) => known.agentIdentityId === agent.id);
    const activationMode =
      request.activationMode ?? member?.binding?.activationMode ?? 'mention_only';
    const binding = {
      id: member?.binding?.id ?? `binding_${randomUUID()}`,
      agentIdentityId: agent.id,
      kivoSessionId: request.kivoSessionId,
      status: activationMode === 'paused' ? 'paused' : 'active',
      activationMode,
      availability: 'ready',
    };
    if (member) {
      member.binding = binding;
    } else {
      member = {
        id: `member_${randomUUID()}`,
        principalType: 'agent',
        ownerUserId: owner.id,
        parentHumanMembershipId: parent?.id ?? null,
        displayAlias: agent.displayName,
        role: 'member',
        joinedAt: this.clock.next(),
        agentIdentityId: agent.id,
        avatar: null,
        ownerAvatar: owner.avatar ?? null,
        ownerDisplayName: owner.name,
        description: agent.description,
        binding,
      };
      room.members.push(member);
    }
    this.announce(room, 'room.membership.updated', { entityId: member.id });
    this.announce(room, 'room.binding.updated', { entityId: binding.id });
    return { ...binding, roomId: room.id, agentMembershipId: member.id };
  }

  list(userId: string): RoomListItem[] {
    return [...this.rooms.values()]
      .filter((room) => room.status !== 'deleted' && room.views.has(userId))
      .map((room) => this.listItem(room, userId));
  }

  get(roomId: string): StoredRoom {
    const room = this.rooms.get(roomId);
    if (!room || room.status === 'deleted') throw new HttpError(404, 'room_not_found');
    return room;
  }

  /** A room that the person may read. */
  visible(userId: string, roomId: string): StoredRoom {
    const room = this.get(roomId);
    if (this.forbidden.has(roomId)) throw new HttpError(403, 'room_forbidden');
    const isMember = room.views.get(userId)?.membershipStatus === 'active';
    if (!isMember && room.visibility !== 'public_read') throw new HttpError(403, 'room_forbidden');
    return room;
  }

  /** A room that the person manages. */
  managed(userId: string, roomId: string): StoredRoom {
    const room = this.visible(userId, roomId);
    if (this.membershipOf(room, userId)?.role === 'member') {
      throw new HttpError(403, 'room_forbidden');
    }
    return room;
  }

  detail(userId: string, room: StoredRoom): { room: Room; membershipId: string | null } {
    const view = room.views.get(userId);
    return {
      room: {
        id: room.id,
        name: room.name,
        description: room.description,
        status: room.status,
        visibility: room.visibility,
        joinPolicy: room.joinPolicy,
        lastSequence: String(room.lastSequence),
        historyFromSequence: String(view?.historyFrom ?? 1n),
        ...(view && {
          membershipStatus: view.membershipStatus,
          muteRegularNotifications: view.muteRegularNotifications,
          muteMentionNotifications: view.muteMentionNotifications,
        }),
        limits: { maxAgentsPerMember: room.maxAgentsPerMember },
      },
      membershipId: this.membershipOf(room, userId)?.id ?? null,
    };
  }

  membersOf(userId: string, room: StoredRoom): RoomMember[] {
    return room.members.map(({ binding, ...member }) => ({
      ...member,
      ...(binding && {
        agentParticipation: {
          activationMode: binding.activationMode,
          availability: binding.availability,
        },
        ...(member.ownerUserId === userId && { ownBinding: binding }),
      }),
    }));
  }

  messages(
    userId: string,
    roomId: string,
    page: { after?: bigint; before?: bigint; limit: number },
  ): RoomMessagePage {
    const room = this.visible(userId, roomId);
    const from = room.views.get(userId)?.historyFrom ?? 1n;
    const readable = room.messages.filter(({ sequence }) => BigInt(sequence) >= from);
    if (page.after !== undefined) {
      const { after } = page;
      const newer = readable.filter(({ sequence }) => BigInt(sequence) > after);
      return { messages: newer.slice(0, page.limit), hasMore: newer.length > page.limit };
    }
    const { before } = page;
    const older = readable.filter(
      ({ sequence }) => before === undefined || BigInt(sequence) < before,
    );
    return { messages: older.slice(-page.limit), hasMore: older.length > page.limit };
  }

  send(userId: string, roomId: string, draft: RoomMessageDraft): RoomMessage {
    const room = this.visible(userId, roomId);
    const author = this.membershipOf(room, userId);
    if (!author) throw new HttpError(403, 'room_forbidden');
    const key = `${userId} ${draft.clientMessageId}`;
    const known = room.sent.get(key);
    if (known) return known;
    const attachments = draft.attachmentIds.map((id) => {
      const file = this.files.get(id);
      if (file?.roomId !== roomId) throw new HttpError(400, 'attachment_not_found');
      return file.attachment;
    });
    const message = this.post(room, author, draft.text, { attachments });
    room.sent.set(key, message);
    this.markRead(userId, room, BigInt(message.sequence));
    this.letAgentsAnswer(room, draft);
    return message;
  }

  post(
    room: StoredRoom,
    author: RoomMember,
    text: string,
    extra: Partial<RoomMessage> = {},
  ): RoomMessage {
    const { createdAt = this.clock.next() } = extra;
    room.lastSequence += 1n;
    room.updatedAt = createdAt;
    const message: RoomMessage = {
      id: `message_${randomUUID()}`,
      roomId: room.id,
      sequence: String(room.lastSequence),
      kind: 'text',
      source: author.principalType === 'agent' ? 'managed_agent' : 'app',
      text,
      attachments: [],
      author: {
        membershipId: author.id,
        principalType: author.principalType,
        ownerUserId: author.ownerUserId,
        displayName: author.displayAlias,
        avatar: author.avatar ?? null,
        ...(author.ownerDisplayName && { ownerDisplayName: author.ownerDisplayName }),
      },
      deletedAt: null,
      createdAt,
      ...extra,
    };
    room.messages.push(message);
    this.announce(room, 'room.message.created', { message });
    return message;
  }

  markRead(userId: string, room: StoredRoom, sequence: bigint): void {
    const view = this.viewOf(room, userId);
    if (sequence > view.lastRead) view.lastRead = sequence;
  }

  viewOf(room: StoredRoom, userId: string): RoomView {
    const view = room.views.get(userId);
    if (!view) throw new HttpError(403, 'room_forbidden');
    return view;
  }

  change(
    room: StoredRoom,
    changes: Partial<Pick<StoredRoom, 'name' | 'joinPolicy' | 'maxAgentsPerMember' | 'status'>>,
  ): void {
    Object.assign(room, changes, { updatedAt: this.clock.next() });
    this.announce(room, 'room.updated');
  }

  removeMember(room: StoredRoom, memberId: string, status: 'left' | 'removed'): void {
    const member = room.members.find(({ id }) => id === memberId);
    if (!member) throw new HttpError(404, 'member_not_found');
    room.members = room.members.filter(
      ({ id, parentHumanMembershipId }) => id !== memberId && parentHumanMembershipId !== memberId,
    );
    // The one who goes hears of it too.
    this.announce(room, 'room.membership.updated', { entityId: memberId });
    if (member.principalType === 'human') {
      this.viewOf(room, member.ownerUserId).membershipStatus = status;
    }
  }

  /** The agent leaves every room that it is in. */
  dismissAgent(agentId: string): void {
    for (const room of this.rooms.values()) {
      const member = room.members.find(({ agentIdentityId }) => agentIdentityId === agentId);
      if (member) this.removeMember(room, member.id, 'removed');
    }
  }

  setAgentMode(userId: string, room: StoredRoom, memberId: string, mode: RoomActivationMode) {
    const member = room.members.find(({ id }) => id === memberId);
    if (!member?.binding) throw new HttpError(404, 'member_not_found');
    if (member.ownerUserId !== userId) throw new HttpError(403, 'room_forbidden');
    member.binding.activationMode = mode;
    member.binding.status = mode === 'paused' ? 'paused' : 'active';
    this.announce(room, 'room.binding.updated', { entityId: member.binding.id });
    return member.binding;
  }

  /** The room that a session serves. */
  bindingOf(sessionId: string) {
    for (const room of this.rooms.values()) {
      for (const { binding, displayAlias } of room.members) {
        if (binding?.kivoSessionId === sessionId) return { room, binding, displayAlias };
      }
    }
    return undefined;
  }

  requestToJoin(room: StoredRoom, applicant: { id: string; name: string }, message: string | null) {
    const createdAt = this.clock.next();
    const id = `join_${randomUUID()}`;
    room.joinRequests.push({ id, applicant, createdAt, message, status: 'pending' });
    this.announce(room, 'room.join_request.created', { entityId: id });
    return id;
  }

  myJoinRequests(userId: string) {
    return [...this.rooms.values()].flatMap((room) =>
      room.joinRequests
        .filter(({ applicant, status }) => applicant.id === userId && status === 'pending')
        .map(({ id, createdAt }) => ({
          id,
          roomId: room.id,
          roomName: room.name,
          status: 'pending' as const,
          createdAt,
        })),
    );
  }

  /** `joined` is the account of an approved applicant. */
  settleJoinRequest(room: StoredRoom, requestId: string, joined?: AuthUser): void {
    this.joinRequest(room, requestId).status = joined ? 'approved' : 'rejected';
    if (joined) this.addPerson(room, joined);
    this.announce(room, 'room.join_request.updated', { entityId: requestId });
    if (joined) this.announce(room, 'room.membership.updated', { entityId: requestId });
  }

  joinRequest(room: StoredRoom, requestId: string) {
    const request = room.joinRequests.find(({ id }) => id === requestId);
    if (!request) throw new HttpError(404, 'join_request_not_found');
    return request;
  }

  resetInvitation(room: StoredRoom): void {
    room.invite = { id: randomUUID(), version: room.invite.version + 1 };
  }

  private listItem(room: StoredRoom, userId: string): RoomListItem {
    const view = this.viewOf(room, userId);
    const members = this.membersOf(userId, room);
    const agents = members.filter(({ principalType }) => principalType === 'agent');
    return {
      id: room.id,
      name: room.name,
      status: room.status,
      visibility: room.visibility,
      joinPolicy: room.joinPolicy,
      humanCount: members.length - agents.length,
      agentCount: agents.length,
      lastSequence: String(room.lastSequence),
      lastReadSequence: String(view.lastRead),
      unreadCount: Number(room.lastSequence - view.lastRead),
      membershipRole: this.membershipOf(room, userId)?.role ?? 'member',
      membershipStatus: view.membershipStatus,
      pinnedAt: view.pinnedAt,
      updatedAt: room.updatedAt,
      latestMessage: room.messages.at(-1) ?? null,
      avatarMembers: members.slice(0, 9),
      historyFromSequence: String(view.historyFrom),
    };
  }

  private membershipOf(room: StoredRoom, userId: string): StoredMember | undefined {
    return room.members.find(
      ({ principalType, ownerUserId }) => principalType === 'human' && ownerUserId === userId,
    );
  }

  private letAgentsAnswer(room: StoredRoom, draft: RoomMessageDraft): void {
    for (const member of room.members) {
      const mode = member.binding?.activationMode;
      const called = draft.mentionMembershipIds.includes(member.id);
      if (mode !== 'auto_follow' && !(mode === 'mention_only' && called)) continue;
      const text = /[\u4e00-\u9fff]/.test(draft.text)
        ? '收到，我来看一下，稍后把结论发在这里。'
        : 'Got it. I will look into it and post what I find here.';
      setTimeout(() => {
        if (!this.closed.aborted && room.members.includes(member)) this.post(room, member, text);
      }, this.beat * 20).unref();
    }
  }

  private announce(room: StoredRoom, event: string, fields: Record<string, unknown> = {}): void {
    for (const [userId, view] of room.views) {
      if (view.membershipStatus !== 'active') continue;
      this.outbox.toAccount(userId, event, { event, roomId: room.id, ...fields });
    }
  }
}
