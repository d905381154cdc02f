import type { ProfileAvatar } from '@/model/account/authUser';
import type { ReadList } from '@/model/read/answers';

/**
 * The number of a message in its room; newer messages have greater numbers. It is a decimal text, because
 * it may be too large for a number. "0" means no message. Use the functions in `roomSequence.ts` to compare
 * and count.
 */
export type RoomSequence = string;

type RoomStatus = 'active' | 'archived' | 'deleted';
export type RoomVisibility = 'private' | 'public_read';
export type RoomRole = 'owner' | 'admin' | 'member';
export type RoomMembershipStatus = 'active' | 'left' | 'removed';
export type RoomPrincipalType = 'human' | 'agent';
export type RoomActivationMode = 'auto_follow' | 'mention_only' | 'paused';

/** Who may join a room by invitation, in the order in which an owner sees the choices. */
export const JOIN_POLICIES = ['open', 'approval', 'closed'] as const;
export type RoomJoinPolicy = (typeof JOIN_POLICIES)[number];

export interface RoomLimits {
  maxHumanMembers: number;
  maxAgentsPerMember: number;
  maxAgentsPerRoom: number;
  maxAutoFollowAgents: number;
}

export interface Room {
  id: string;
  name: string;
  description: string;
  /** Rooms other than "active" are read-only. */
  status: RoomStatus;
  visibility: RoomVisibility;
  joinPolicy: RoomJoinPolicy;
  lastSequence: RoomSequence;
  /** Lowest sequence that this user may read. */
  historyFromSequence: RoomSequence;
  /** Highest sequence that this user may read; absent or null: no upper bound. */
  historyThroughSequence?: RoomSequence | null;
  membershipStatus?: RoomMembershipStatus;
  limits?: Partial<RoomLimits>;
  muteRegularNotifications?: boolean;
  muteMentionNotifications?: boolean;
}

export interface RoomNotificationPreferences {
  muteRegularNotifications: boolean;
  muteMentionNotifications: boolean;
}

/** A change of a room's settings. Settings that are not named stay as they are. */
export type RoomPatch = Partial<
  Pick<Room, 'name' | 'joinPolicy' | 'limits'> & RoomNotificationPreferences
>;

/** An entry of the account's room list as the service sends it. */
export interface RoomListItem {
  id: string;
  name: string;
  status: RoomStatus;
  visibility: RoomVisibility;
  joinPolicy: RoomJoinPolicy;
  humanCount: number;
  agentCount: number;
  lastSequence: RoomSequence;
  lastReadSequence?: RoomSequence;
  /** Above 0 if something is unread. The app does not use the exact number. */
  unreadCount?: number;
  membershipRole: RoomRole;
  membershipStatus?: RoomMembershipStatus;
  pinnedAt: string | null;
  updatedAt: string;
  latestMessage?: RoomMessage | null;
  avatarMembers?: RoomMember[];
  historyFromSequence: RoomSequence;
}

/**
 * An entry of the room list as this device stores it. It also has fields that the service sends only when
 * this room is requested alone.
 */
export interface RoomSummary extends RoomListItem {
  roomDetail?: Room;
  /** The user's own membership in the room. */
  membershipId?: string | null;
  /**
   * True for a public room that the person reads without being a member. The room is stored on this
   * device, but no list shows it.
   */
  isVisited?: boolean;
  /**
   * True if the service refuses to show the room or no longer lists it. The entry is kept only because the person
   * has unsent text in the room. They can read this text and delete the entry, but not open the room.
   */
  isHidden?: boolean;
}

/** The service's answer when a person has deleted their record of a room. */
export interface RoomRecordDeletion {
  /** Whether the person is still a member of an active room. The room then stays on their list. */
  activeMembershipRetained?: boolean;
  historyFromSequence?: RoomSequence;
}

export interface RoomAgentParticipation {
  activationMode: RoomActivationMode;
  availability: string;
}

/** How the user's own agent takes part in a room. */
export interface RoomOwnBinding extends RoomAgentParticipation {
  agentIdentityId: string;
  /** The agent's session in the room. */
  kivoSessionId: string;
  /** "active" or "paused" while the agent takes part in the room. */
  status: string;
}

export interface RoomMember {
  id: string;
  principalType: RoomPrincipalType;
  /** The user who is this member, or who owns this agent. */
  ownerUserId: string;
  /** For an agent: the membership of the person who has added the agent. */
  parentHumanMembershipId: string | null;
  displayAlias: string;
  role: RoomRole;
  joinedAt: string;
  agentIdentityId?: string;
  avatar?: ProfileAvatar | null;
  ownerAvatar?: ProfileAvatar | null;
  ownerDisplayName?: string;
  description?: string;
  agentParticipation?: RoomAgentParticipation;
  ownBinding?: RoomOwnBinding;
}

export interface RoomMessageAttachment {
  attachmentId: string;
  name: string;
  mediaKind: 'image' | 'audio' | 'video' | 'file';
  mimeType: string;
  /** A number, or a decimal text. */
  byteSize: number | string;
  /** "expired": the service has deleted the file. */
  status: string;
  expiresAt: string | null;
}

/** The author as it was when the message was written. */
export interface RoomMessageAuthor {
  membershipId: string;
  principalType: RoomPrincipalType;
  ownerUserId: string;
  displayName: string;
  avatar?: ProfileAvatar | null;
  ownerDisplayName?: string;
}

export interface RoomMessage {
  id: string;
  roomId: string;
  sequence: RoomSequence;
  /** "system" marks a notice of the service; anything else is an ordinary message. */
  kind: string;
  source: string;
  text: string;
  attachments: RoomMessageAttachment[];
  author: RoomMessageAuthor;
  deletedAt: string | null;
  createdAt: string;
}

export interface RoomMessageDraft {
  clientMessageId: string;
  text: string;
  attachmentIds: string[];
  mentionMembershipIds: string[];
}

export interface RoomMessagePage {
  /** Sorted by sequence, the lowest first. */
  messages: ReadList<RoomMessage>;
  /** Whether there are more messages in the requested direction. */
  hasMore: boolean;
  /** The service has deleted all messages that are older than this. */
  retentionCutoff?: string;
}

/** A request of the signed-in user to join a room. */
export interface RoomJoinRequest {
  id: string;
  roomId: string;
  roomName: string;
  status: 'pending';
  createdAt: string;
}

/** Somebody's request to join a room, as the people who review it see it. */
export interface RoomJoinApplication {
  id: string;
  applicant: { id: string; name: string };
  createdAt: string;
  message: string | null;
}

export interface RoomInvitation {
  id: string;
  status: 'active';
  expiresAt: string | null;
  url: string;
  version: number;
}

/** The room in which an agent's session takes part, and how the agent does so. */
export interface RoomSessionBinding {
  id: string;
  status: 'pending_approval' | 'active' | 'paused' | 'detached';
  activationMode: RoomActivationMode;
  agentDisplayName: string;
  room: { id: string; name: string; status: RoomStatus };
}

/** The signed-in user's permission for a browser to open a room. */
export interface RoomBrowserAuthorization {
  id: string;
  roomId: string;
  expiresAt: string;
}

/** A sign-in to the room from a web browser. */
export interface RoomBrowserSession {
  id: string;
  /** "active" while valid. */
  status: string;
  clientLabel: string;
  createdAt: string;
  lastSeenAt: string;
  expiresAt: string;
}

export interface RoomAttachmentDownload {
  downloadUrl: string;
}

export interface RoomAttachmentUploadRequest {
  clientUploadId: string;
  name: string;
  mediaKind: 'image' | 'audio' | 'file';
  mimeType: string;
  byteSize: number;
  sha256: string;
}

export interface RoomAttachmentUploadTicket {
  attachment: {
    id: string;
    roomId: string;
    /** Decimal text. */
    byteSize: string;
    sha256: string;
    mimeType: string;
  };
  upload: {
    url: string;
    method: string;
    headers: Record<string, string>;
  };
}

/**
 * A part of a room's history that is stored on this device without a gap. If it ends at "0", no message is
 * stored.
 */
export interface RoomStretch {
  windowStartSequence: RoomSequence;
  windowEndSequence: RoomSequence;
  /** Whether the room has messages before this part. */
  hasOlder: boolean;
}

/**
 * Which messages of a room are stored on this device: the newest stretch, called the _window_, and older
 * ones.
 */
export interface RoomSyncState extends RoomStretch {
  accountId: string;
  roomId: string;
  /** The older stretches, the newest first. Between them and the window, messages are missing. */
  below: RoomStretch[];
  /** The newest message that the service has, as far as this device knows. */
  serverLastSequence: RoomSequence;
  /** If true, the stored messages don't count as complete. */
  needsRepair: boolean;
  updatedAt: string;
}
