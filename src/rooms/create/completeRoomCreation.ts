import type { AuthUser } from '@/model/account/authUser';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import { failureKey } from '@/model/failure/unconfirmedChange';

export type RoomCreateFailure =
  'nickname_required' | 'profile_update_failed' | 'room_create_failed' | 'failure_unconfirmed';

export class RoomCreateWorkflowError extends Error {
  override readonly name = 'RoomCreateWorkflowError';

  constructor(readonly reason: RoomCreateFailure) {
    super(reason);
  }
}

export interface RoomCreationCalls<Room> {
  updateProfile(name: string): Promise<AuthUser>;
  persistProfile(user: AuthUser): Promise<void>;
  createRoom(name: string): Promise<Room>;
}

export interface RoomCreationForm {
  name: string;
  nickname: string;
  /**
   * Whether the person still has to enter a nickname. The service requires one to create a room.
   */
  nicknameRequired: boolean;
}

/** Both the room and the person who creates it need a name. */
export const mayCreateRoom = (name: string, nickname: string | undefined): boolean =>
  !!name.trim() && !!nickname?.trim();

/** Saves the nickname if one is needed, then creates the room. */
export async function completeRoomCreation<Room>(
  input: RoomCreationForm & RoomCreationCalls<Room>,
): Promise<Room> {
  if (input.nicknameRequired) {
    const nickname = input.nickname.trim();
    if (!nickname) throw new RoomCreateWorkflowError('nickname_required');
    try {
      await input.persistProfile(await input.updateProfile(nickname));
    } catch (error) {
      throw new RoomCreateWorkflowError(failureKey(error, 'profile_update_failed'));
    }
  }
  try {
    return await input.createRoom(input.name.trim());
  } catch (error) {
    const lacksName =
      apiErrorStatus(error) === 409 && errorMessage(error).includes('profile_name_required');
    throw new RoomCreateWorkflowError(
      lacksName ? 'nickname_required' : failureKey(error, 'room_create_failed'),
    );
  }
}
