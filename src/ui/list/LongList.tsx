import { FlashList, type FlashListProps, type FlashListRef } from '@shopify/flash-list';
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { View, type ViewProps } from 'react-native';
import { useLatest } from '@/ui/useLatest';
import { useTabOrder } from './useTabOrder';

export interface LongListProps<Item> extends FlashListProps<Item> {
  ref?: RefObject<FlashListRef<Item> | null>;
}

/** A list that draws only the rows in view. */
export function LongList<Item>({ ref, ...props }: LongListProps<Item>) {
  const ownRef = useRef<FlashListRef<Item>>(null);
  const list = ref ?? ownRef;
  const sortRows = useTabOrder(list);
  return (
    <FlashList {...props} ref={list} CellRendererComponent={Cell} onCommitLayoutEffect={sortRows} />
  );
}

/**
 * The size of a row is reported a moment after it was measured. If the row is no longer in the list by
 * then, its size is ignored, because FlashList would throw an error.
 */
function Cell({ onLayout, index: _, ...view }: ViewProps & { index: number }) {
  const report = useLatest(onLayout);
  const isInList = useRef(false);
  useLayoutEffect(() => {
    isInList.current = true;
    return () => {
      isInList.current = false;
    };
  }, []);
  return <View {...view} onLayout={(event) => isInList.current && report()?.(event)} />;
}
