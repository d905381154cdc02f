import { LongList, type LongListProps } from './LongList';

/** The list stays where it is when a record moves to the top: following a row would hide that record. */
const FOLLOWS_NO_ROW = { disabled: true };

/** A long list of records, whose rows change places as something happens to them. */
export const RecordList = <Item,>(props: LongListProps<Item>) => (
  <LongList maintainVisibleContentPosition={FOLLOWS_NO_ROW} {...props} />
);
