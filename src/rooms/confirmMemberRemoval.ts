import type { OpenWork } from '@/chat/ending/conversationEnd';
import { i18n } from '@/i18n/setup';
import type { RoomMember } from '@/model/room/room';
import { alert } from '@/platform/dialogs';
import { confirmRoomChange } from './roomConfirmations';
import type { ChangeFailure } from './settings/changeFailure';

/**
 * Asks for confirmation before a member is removed. If the member is a person, the dialog says that their agents are
 * removed too. If the member is the user's own agent, `openWork` is what ends with the removal (`agents/workInRoom.ts`).
 */
export const confirmMemberRemoval = (
  roomName: string,
  member: Pick<RoomMember, 'principalType' | 'displayAlias'>,
  openWork?: OpenWork,
): Promise<boolean> => confirmRoomChange({ kind: 'remove', roomName, member, openWork });

export const tellRemovalFailed = (failure: ChangeFailure): void =>
  alert(i18n.t('error'), i18n.t(failure));
