import { FlashList, type FlashListProps, type FlashListRef } from '@shopify/flash-list';
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { View, type ViewProps } from 'react-native';
import { useLatest } from '@/ui/useLatest';
import { useTabOrder } from './useTabOrder';

export interface LongListProps<Item> extends FlashListProps<Item> {
  ref?: RefObject<FlashListRef<Item> | null>;
}

/** By default, FlashList fills the view two rows at a time, and has the page laid out after each pair. */
const FIRST_ROWS = { initialDrawBatchSize: 16 };

/** A list that draws only the rows in view. */
export function LongList<Item>({ ref, ...props }: LongListProps<Item>) {
  const ownRef = useRef<FlashListRef<Item>>(null);
  const list = ref ?? ownRef;
  const keepOrder = useTabOrder(list);
  return (
    <FlashList
      {...props}
      ref={list}
      CellRendererComponent={Cell}
      onCommitLayoutEffect={keepOrder}
      overrideProps={FIRST_ROWS}
    />
  );
}

/**
 * A row's size is reported a moment after it was measured. If the list has become shorter by then,
 * FlashList throws for the place that the row had.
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
