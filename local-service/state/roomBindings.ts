import { randomUUID } from 'node:crypto';
import type { Agent } from '@/model/agent/agent';
import type { RoomActivationMode } from '@/model/room/room';
import type { Clock } from '../clock';
import { HttpError } from '../errors';
import { notices } from './roomNotices';
import type { Rooms } from './rooms';
import type { StoredMember, StoredRoom } from './storedRoom';

type Binding = NonNullable<StoredMember['binding']>;

type BoundAgent = Pick<Agent, 'id' | 'displayName' | 'description' | 'avatar'>;

export interface BindRequest {
  roomId: string;
  kivoSessionId: string;
  activationMode?: RoomActivationMode;
}

export interface RestartRequest {
  roomId: string;
  bindingId: string;
  agentIdentityId: string;
  previousKivoSessionId: string;
  kivoSessionId: string;
}

const statusFor = (mode: RoomActivationMode) => (mode === 'paused' ? 'paused' : 'active');

/** The session with which an agent takes part in a room, and its work mode there. */
export class RoomBindings {
  constructor(
    private readonly clock: Clock,
    private readonly rooms: Rooms,
  ) {}

  /** Adds an agent to the room. If the agent is already there, it only gets the new session and work mode. */
  bind(userId: string, agent: BoundAgent, request: BindRequest) {
    const { room, member: parent } = this.rooms.joined(userId, request.roomId);
    const { kivoSessionId, activationMode = 'mention_only' } = request;
    const known = room.members.find(({ agentIdentityId }) => agentIdentityId === agent.id);
    const member = known ?? this.addAgent(room, parent, agent);
    const binding: Binding = {
      id: member.binding?.id ?? `binding_${randomUUID()}`,
      agentIdentityId: agent.id,
      kivoSessionId,
      status: statusFor(activationMode),
      activationMode,
      availability: 'ready',
    };
    member.binding = binding;
    if (!known) this.rooms.notify(room, member, notices.agentJoined(member, activationMode));
    return this.announce(room, member, binding);
  }

  /** Moves a binding to a new session. A repeated request changes nothing. */
  restart(userId: string, request: RestartRequest) {
    const { room } = this.rooms.joined(userId, request.roomId);
    const member = room.members.find(({ binding }) => binding?.id === request.bindingId);
    if (
      member?.ownerUserId !== userId ||
      member.binding?.agentIdentityId !== request.agentIdentityId
    ) {
      throw new HttpError(404, 'room_binding_not_found');
    }
    const { binding } = member;
    if (![request.previousKivoSessionId, request.kivoSessionId].includes(binding.kivoSessionId)) {
      throw new HttpError(409, 'room_binding_changed');
    }
    binding.kivoSessionId = request.kivoSessionId;
    return this.announce(room, member, binding);
  }

  setMode(userId: string, roomId: string, memberId: string, mode: RoomActivationMode): Binding {
    const { room } = this.rooms.joined(userId, roomId);
    const member = room.members.find(({ id }) => id === memberId);
    if (!member?.binding) throw new HttpError(404, 'member_not_found');
    if (member.ownerUserId !== userId) throw new HttpError(403, 'room_forbidden');
    const { binding } = member;
    if (binding.activationMode === mode) return binding;
    binding.activationMode = mode;
    binding.status = statusFor(mode);
    this.rooms.notify(room, member, notices.modeChanged(member, mode));
    this.rooms.announce(room, 'room.binding.updated', { entityId: binding.id });
    return binding;
  }

  private addAgent(room: StoredRoom, parent: StoredMember, agent: BoundAgent): StoredMember {
    const own = room.members.filter((member) => member.parentHumanMembershipId === parent.id);
    if (parent.role !== 'owner' && own.length >= room.maxAgentsPerMember) {
      throw new HttpError(409, 'room_member_agent_limit_reached');
    }
    const member: StoredMember = {
      id: `member_${randomUUID()}`,
      principalType: 'agent',
      ownerUserId: parent.ownerUserId,
      parentHumanMembershipId: parent.id,
      displayAlias: agent.displayName,
      role: 'member',
      joinedAt: this.clock.next(),
      agentIdentityId: agent.id,
      avatar: agent.avatar,
      ownerAvatar: parent.avatar ?? null,
      ownerDisplayName: parent.displayAlias,
      description: agent.description,
    };
    room.members.push(member);
    return member;
  }

  private announce(room: StoredRoom, member: StoredMember, binding: Binding) {
    this.rooms.announce(room, 'room.membership.updated', { entityId: member.id });
    this.rooms.announce(room, 'room.binding.updated', { entityId: binding.id });
    return { ...binding, roomId: room.id, agentMembershipId: member.id };
  }
}
