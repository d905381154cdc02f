import { LongList, type LongListProps } from './LongList';

/**
 * By default, FlashList scrolls so that the visible rows stay in place when others are added above them. A
 * record that moves to the top would then be out of view.
 */
const FOLLOWS_NO_ROW = { disabled: true };

/** A long list of records, whose order changes when something happens to a record. */
export const RecordList = <Item,>(props: LongListProps<Item>) => (
  <LongList maintainVisibleContentPosition={FOLLOWS_NO_ROW} {...props} />
);
