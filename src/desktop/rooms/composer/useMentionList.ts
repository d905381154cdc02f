import { useMemo, useState } from 'react';
import type { RoomMember } from '@/model/room/room';
import { getMentionQuery } from '@/rooms/composer/mentions';
import type { RoomComposerModel } from '@/rooms/composer/roomComposerModel';
import { useModelState } from '@/ui/useModel';
import { bestMentioned, findMentioned, resolveDesktopMentionKey } from './mentionList';

/** The members that a composer offers while the person types a name, and the keys of that list. */
export function useMentionList(
  composer: RoomComposerModel,
  members: readonly RoomMember[],
  accountId: string,
) {
  const { text, pickerOpen } = useModelState(composer);
  const query = (pickerOpen && getMentionQuery(text)) || '';
  const items = useMemo(
    () => (pickerOpen ? findMentioned(members, accountId, query) : []),
    [members, accountId, query, pickerOpen],
  );
  // The marked row counts only until the text changes.
  const [mark, setMark] = useState<{ text: string; index: number } | null>(null);
  const index = mark?.text === text ? mark.index : bestMentioned(items, query);
  const activeIndex = Math.max(0, Math.min(index, items.length - 1));
  const onSelect = (member: RoomMember) => composer.pickMention(member, { replaceQuery: true });

  return {
    items,
    activeIndex,
    onSelect,
    /** Returns true if the key was meant for the list, and not for the text. */
    takeKey(press: KeyboardEvent): boolean {
      const action = pickerOpen && resolveDesktopMentionKey(press, activeIndex, items.length);
      const active = items[activeIndex];
      if (!action) return false;
      if (action.type === 'close') composer.closePicker();
      else if (action.type === 'move') setMark({ text, index: action.index });
      else if (active) onSelect(active);
      return true;
    },
  };
}
