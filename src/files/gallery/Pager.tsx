import { type ReactNode, type Ref, useImperativeHandle, useRef, useState } from 'react';
import { ScrollView } from 'react-native';
import { imagePageIndex } from './imageGalleryPaths';

interface Props {
  width: number;
  index: number;
  count: number;
  swipes: boolean;
  onTurn: (index: number) => void;
  /** Receives a function that shows a page without animation. */
  jump: Ref<(index: number) => void>;
  children: ReactNode;
}

/** Shows pages side by side, beginning with the page `index`. A swipe calls `onTurn` with the new page. */
export function Pager({ width, index, count, swipes, onTurn, jump, children }: Props) {
  const scroller = useRef<ScrollView>(null);
  const [contentOffset] = useState({ x: index * width, y: 0 });
  const show = (page: number) => scroller.current?.scrollTo({ x: page * width, animated: false });
  useImperativeHandle(jump, () => show);

  return (
    <ScrollView
      ref={scroller}
      horizontal
      pagingEnabled
      directionalLockEnabled
      bounces={false}
      overScrollMode="never"
      showsHorizontalScrollIndicator={false}
      scrollEnabled={swipes}
      contentOffset={contentOffset}
      // Browsers ignore `contentOffset`, so the first page is scrolled to here.
      onContentSizeChange={() => show(index)}
      scrollEventThrottle={16}
      onScroll={({ nativeEvent }) =>
        onTurn(imagePageIndex(nativeEvent.contentOffset.x, width, count))
      }
      testID="gallery-pager"
    >
      {children}
    </ScrollView>
  );
}
