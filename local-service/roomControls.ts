import type {
  RoomActivationMode,
  RoomBrowserSession,
  RoomJoinApplication,
  RoomJoinPolicy,
  RoomListItem,
  RoomMessage,
  RoomNotificationPreferences,
} from '@/model/room/room';
import { HttpError } from './errors';
import { type FileDescription, storeFile } from './state/roomFiles';
import type { ServiceState } from './state/state';
import type { RoomAttachmentFile, StoredRoom } from './state/storedRoom';

type RoomSettings = Partial<
  Pick<StoredRoom, 'name' | 'joinPolicy' | 'maxAgentsPerMember' | 'status'>
>;

interface MessageOptions extends Partial<Pick<RoomMessage, 'kind' | 'createdAt'>> {
  /** If true, no event announces the message. */
  silent?: boolean;
  files?: (FileDescription & { base64: string })[];
}

/** The controls with which tests change rooms. `name` is a member's name in the room. */
export function roomControls(state: ServiceState) {
  const { accounts, rooms, roomBindings, guests } = state;

  function userOf(accountId: string) {
    const account = accounts.byId(accountId);
    if (!account) throw new HttpError(404, 'account_not_found');
    return account.user;
  }

  const find = (room: StoredRoom, name: string) =>
    room.members.find(({ displayAlias }) => displayAlias === name);

  function memberOf(roomId: string, name: string) {
    const member = find(rooms.get(roomId), name);
    if (!member) throw new HttpError(404, 'member_not_found');
    return member;
  }

  function writeMessage(
    roomId: string,
    name: string,
    text: string,
    options: MessageOptions = {},
  ): RoomMessage {
    const { silent, files = [], ...extra } = options;
    const room = rooms.get(roomId);
    const author = find(room, name) ?? rooms.addPerson(room, { id: `user_${name}`, name });
    const attachments = files.map(({ base64, ...file }) =>
      storeFile(rooms, roomId, file, Buffer.from(base64, 'base64')),
    );
    return rooms[silent ? 'write' : 'post'](room, author, text, { attachments, ...extra });
  }

  const expire = ({ attachment }: RoomAttachmentFile) =>
    Object.assign(attachment, { status: 'expired', expiresAt: state.clock.next() });

  return {
    /** The first message gets the number `firstSequence`, a decimal number of any length. */
    addRoom: (
      ownerId: string,
      room: { name: string } & Partial<Pick<StoredRoom, 'id' | 'joinPolicy' | 'visibility'>>,
      firstSequence = '1',
    ): string => rooms.create(userOf(ownerId), room, BigInt(firstSequence)).id,
    /** Changes a room as its owner would on another device. The `status` "archived" dissolves the room. */
    changeRoom: (roomId: string, settings: RoomSettings): void =>
      rooms.change(rooms.get(roomId), settings),
    /** The room stays in the list, but every request to it is answered with 403. */
    forbidRoom: (roomId: string, forbidden = true): void => {
      if (forbidden) rooms.forbidden.add(roomId);
      else rooms.forbidden.delete(roomId);
    },

    /** The rooms on the account's list, as the service sends them. */
    rooms: (accountId: string): RoomListItem[] => rooms.list(accountId),
    /** Changes a person's mute settings as another device would. */
    muteRoom: (
      roomId: string,
      accountId: string,
      settings: Partial<RoomNotificationPreferences>,
    ): void => {
      Object.assign(rooms.viewOf(rooms.get(roomId), accountId), settings);
    },
    /** The account joins the room, with the usual events and the system message. */
    addRoomMember: (roomId: string, accountId: string): void =>
      rooms.admit(rooms.get(roomId), userOf(accountId)),
    removeRoomMember: (roomId: string, name: string, how: 'left' | 'removed' = 'removed'): void =>
      rooms.removeMember(rooms.get(roomId), memberOf(roomId, name).id, how),
    /** Renames a member, such as an agent whose name has been changed on another device. */
    renameRoomMember: (roomId: string, name: string, newName: string): void => {
      const member = memberOf(roomId, name);
      member.displayAlias = newName;
      rooms.announce(rooms.get(roomId), 'room.membership.updated', { entityId: member.id });
    },
    /** The members, with their bindings. */
    roomMembers: (roomId: string) => rooms.get(roomId).members,
    roomInviteToken: (roomId: string): string => rooms.get(roomId).invite.id,
    /** Adds a request to join the room, and returns the request's id. */
    requestToJoinRoom: (roomId: string, accountId: string, note: string | null = null): string =>
      rooms.requestToJoin(rooms.get(roomId), { id: accountId, name: userOf(accountId).name }, note),
    pendingJoinRequests: (roomId: string): RoomJoinApplication[] =>
      rooms.get(roomId).joinRequests.filter(({ status }) => status === 'pending'),
    /** Approves all waiting requests, as the owner would on another device. */
    approveJoinRequests: (roomId: string): void => {
      const room = rooms.get(roomId);
      for (const { id, applicant, status } of room.joinRequests) {
        if (status === 'pending') rooms.settleJoinRequest(room, id, userOf(applicant.id));
      }
    },
    /**
     * Sets who may join the service's official room. Returns the room's id and the token of its invitation.
     */
    setOfficialRoomPolicy: (joinPolicy: RoomJoinPolicy) => {
      const room = state.roomInvitations.officialRoom();
      rooms.change(room, { joinPolicy });
      return { roomId: room.id, inviteToken: room.invite.id };
    },
    addRoomBrowserSession: (
      roomId: string,
      accountId: string,
      fields?: Partial<RoomBrowserSession>,
    ): RoomBrowserSession => guests.addSession(rooms.get(roomId), accountId, fields),

    roomBrowserSessions: (roomId: string, accountId: string): RoomBrowserSession[] =>
      rooms.viewOf(rooms.get(roomId), accountId).browserSessions,

    /** Sets the time at which all browsers of the person lose their access to the room. */
    setRoomBrowserExpiry: (roomId: string, accountId: string, expiresAt: string): void =>
      guests.setExpiry(rooms.get(roomId), accountId, expiresAt),

    /** Changes the mode as the agent's owner would on another device. */
    setRoomAgentMode: (roomId: string, name: string, mode: RoomActivationMode): void => {
      const { id, ownerUserId } = memberOf(roomId, name);
      roomBindings.setMode(ownerUserId, roomId, id, mode);
    },
    /** Restarts an agent as its owner would. Its old session is deleted. Returns the id of the new one. */
    restartRoomAgent: (roomId: string, name: string): string => {
      const { binding, ownerUserId } = memberOf(roomId, name);
      if (!binding) throw new HttpError(404, 'room_binding_not_found');
      const { id: bindingId, agentIdentityId, kivoSessionId: previous } = binding;
      const { id } = state.agents.assign(ownerUserId, agentIdentityId, `restart ${previous}`);
      const sessions = { previousKivoSessionId: previous, kivoSessionId: id };
      roomBindings.restart(ownerUserId, { roomId, bindingId, agentIdentityId, ...sessions });
      state.sessions.remove(previous);
      return id;
    },

    /** Writes a message as another member of the room. If no member has this name, a new person is added. */
    addRoomMessage: writeMessage,
    /** Writes "No. 1", "No. 2" and so on. Only the last message is announced by an event. */
    addRoomMessages: (
      roomId: string,
      name: string,
      count: number,
      options?: MessageOptions,
    ): void => {
      for (let n = 1; n <= count; n += 1) {
        writeMessage(roomId, name, `No. ${n}`, { silent: n < count, ...options });
      }
    },
    roomMessages: (roomId: string): RoomMessage[] => rooms.get(roomId).messages,
    /** Deletes all but the newest messages, as the service does with old ones. There is no event. */
    expireRoomMessages: (roomId: string, kept: number): void => {
      const room = rooms.get(roomId);
      room.messages = room.messages.slice(-kept);
      room.retentionCutoff = room.messages[0]?.createdAt;
    },
    /** Clears the history as that person would on another device. There is no event. */
    clearRoomHistory: (roomId: string, accountId: string): void =>
      void rooms.deleteRecord(accountId, rooms.get(roomId)),
    /** The number of the first message that the account can see after clearing the history. */
    roomHistoryFloor: (roomId: string, accountId: string): string =>
      String(rooms.viewOf(rooms.get(roomId), accountId).historyFrom),
    /** The message keeps its place but loses its content. There is no event. */
    deleteRoomMessage: (roomId: string, messageId: string): void => {
      const message = rooms.get(roomId).messages.find(({ id }) => id === messageId);
      if (!message) throw new HttpError(404, 'message_not_found');
      Object.assign(message, { text: '', attachments: [], deletedAt: state.clock.next() });
    },
    expireRoomAttachment: (attachmentId: string): void => {
      const file = rooms.files.get(attachmentId);
      if (!file) throw new HttpError(404, 'attachment_not_found');
      expire(file);
    },
    /** Deletes the uploaded files that were not sent with a message. */
    expireUnsentRoomFiles: (roomId: string): void => {
      const sent = rooms.get(roomId).messages.flatMap(({ attachments }) => attachments);
      for (const file of rooms.files.values())
        if (file.roomId === roomId && !sent.includes(file.attachment)) expire(file);
    },
  };
}
