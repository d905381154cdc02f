import { i18n } from '@/i18n/setup';
import type { RoomMember } from '@/model/room/room';
import { alert } from '@/platform/dialogs';
import { askRoomQuestion } from './roomQuestions';
import type { ChangeFailure } from './settings/roomChanges';

/** Asks before a member is removed. For a person, the question says that their agents go too. */
export const confirmMemberRemoval = (
  member: Pick<RoomMember, 'principalType' | 'displayAlias'>,
): Promise<boolean> => askRoomQuestion({ kind: 'remove', member });

export const tellRemovalFailed = (failure: ChangeFailure): void =>
  alert(i18n.t('error'), i18n.t(failure));
