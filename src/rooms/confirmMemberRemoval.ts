import { i18n } from '@/i18n/setup';
import type { RoomMember } from '@/model/room/room';
import { alert } from '@/platform/dialogs';
import { askRoomQuestion } from './roomQuestions';
import type { ChangeFailure } from './settings/roomChanges';

/** Asks whether a member is to leave the room. A person's agents would go too, and it says so. */
export const confirmMemberRemoval = (
  member: Pick<RoomMember, 'principalType' | 'displayAlias'>,
): Promise<boolean> => askRoomQuestion({ kind: 'remove', member });

export const tellRemovalFailed = (failure: ChangeFailure): void =>
  alert(i18n.t('error'), i18n.t(failure));
