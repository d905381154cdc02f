import type { FlashListProps, FlashListRef } from '@shopify/flash-list';
import { type RefObject, useRef } from 'react';
import { LongList } from './LongList';
import { useTabOrder } from './useTabOrder';

interface Props<Item> extends FlashListProps<Item> {
  ref?: RefObject<FlashListRef<Item> | null>;
}

/** The list stays where it is when a record moves to the top: following a row would hide that record. */
const FOLLOWS_NO_ROW = { disabled: true };

/** A long list of records, whose rows change places as something happens to them. */
export function RecordList<Item>({ ref, ...props }: Props<Item>) {
  const ownRef = useRef<FlashListRef<Item>>(null);
  const list = ref ?? ownRef;
  const keepOrder = useTabOrder(list);
  return (
    <LongList
      maintainVisibleContentPosition={FOLLOWS_NO_ROW}
      {...props}
      ref={list}
      onCommitLayoutEffect={keepOrder}
    />
  );
}
