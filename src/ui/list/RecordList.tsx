import { LongList, type LongListProps } from './LongList';

/**
 * Keeps the list from scrolling when a record moves to the top, so that this record comes into view. By
 * default, FlashList scrolls with the rows that were in view before.
 */
const FOLLOWS_NO_ROW = { disabled: true };

/** A long list of records, whose order changes when something happens to a record. */
export const RecordList = <Item,>(props: LongListProps<Item>) => (
  <LongList maintainVisibleContentPosition={FOLLOWS_NO_ROW} {...props} />
);
