import type { RoomMember } from '@/model/room/room';
import { isForInputMethod } from '@/model/screen/keyboardShortcut';
import {
  filterRoomMemberGroups,
  groupRoomMembers,
  type RoomMemberGroup,
} from '@/rooms/roomMemberRules';
import { nextMenuIndex } from '@/ui/desktop/menu/menuRules';

export const DESKTOP_MENTION_LIST_ID = 'desktop-room-mention-list';
export const desktopMentionOptionId = (memberId: string) => `desktop-room-mention-${memberId}`;

/** Lists each person, followed by the agents that they have added to the room. */
export const flattenMentionGroups = (groups: readonly RoomMemberGroup[]): RoomMember[] =>
  groups.flatMap(({ human, agents }) => [human, ...agents]);

/** The members that match the text after the "@". A person also matches if one of their agents does. */
export const findMentioned = (members: readonly RoomMember[], userId: string, query: string) =>
  flattenMentionGroups(filterRoomMemberGroups(groupRoomMembers(members, userId), query));

type MentionKeyAction = { type: 'close' } | { type: 'select' } | { type: 'move'; index: number };

type Key = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'isComposing' | 'keyCode'>;

/** What a key press does in the list of members. Null if the key belongs to the text field. */
export function resolveDesktopMentionKey(
  press: Key,
  activeIndex: number,
  itemCount: number,
): MentionKeyAction | null {
  const { key, shiftKey } = press;
  if (isForInputMethod(press)) return null;
  if (key === 'Escape') return { type: 'close' };
  if (itemCount === 0 || shiftKey) return null;
  if (key === 'Enter' || key === 'Tab') return { type: 'select' };
  if (key !== 'ArrowDown' && key !== 'ArrowUp') return null;
  return { type: 'move', index: nextMenuIndex(key, activeIndex, itemCount) ?? 0 };
}
