import { Children, type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import {
  type NativeScrollEvent,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native';
import { useLatest } from '@/ui/useLatest';

interface Props {
  page: number;
  /** A swipe has come to rest on another page. */
  onPage(page: number): void;
  /** A covered screen neither moves nor reports. */
  presented: boolean;
  /** One for each page. */
  children: ReactNode;
}

/** A browser reports no end of a swipe: it is over when the pages have stood still for so long. */
const REST_MS = 80;
/** A finger that pauses further from a page's edge than this part of its width is still moving. */
const REST_TOLERANCE = 0.02;

/** Pages side by side, each as wide as the screen. */
export function WorkspacePager({ page, onPage, presented, children }: Props) {
  const window = useWindowDimensions();
  const [width, setWidth] = useState(window.width);
  const count = Children.count(children);
  const scroller = useRef<ScrollView>(null);
  const motion = useRef({ offset: 0, isDragged: false, contentWidth: 0 }).current;
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const latest = useLatest({ page, onPage, presented, width });

  const align = useCallback(() => {
    clearTimeout(resting.current);
    scroller.current?.scrollTo({ x: page * width, animated: false });
  }, [page, width]);

  useEffect(() => {
    if (presented) align();
    return () => clearTimeout(resting.current);
  }, [align, presented]);

  function follow({ nativeEvent }: { nativeEvent: NativeScrollEvent }): void {
    motion.offset = nativeEvent.contentOffset.x;
    clearTimeout(resting.current);
    resting.current = setTimeout(() => {
      const now = latest();
      const position = motion.offset / now.width;
      const nearest = Math.round(position);
      if (motion.isDragged || Math.abs(position - nearest) > REST_TOLERANCE) return;
      if (now.presented && nearest !== now.page) now.onPage(nearest);
    }, REST_MS);
  }

  return (
    <ScrollView
      ref={scroller}
      horizontal
      pagingEnabled
      bounces={false}
      scrollsToTop={false}
      scrollEnabled={count > 1}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      scrollEventThrottle={16}
      onLayout={({ nativeEvent: { layout } }) => layout.width > 0 && setWidth(layout.width)}
      onContentSizeChange={(contentWidth) => {
        // A page that has just been added can be reached only now.
        if (contentWidth !== motion.contentWidth) align();
        motion.contentWidth = contentWidth;
      }}
      onScroll={follow}
      onMomentumScrollEnd={follow}
      onScrollBeginDrag={() => {
        motion.isDragged = true;
      }}
      onScrollEndDrag={(event) => {
        motion.isDragged = false;
        follow(event);
      }}
      contentContainerStyle={styles.tall}
      testID="room-pager"
    >
      {Children.map(children, (child, index) => (
        <View aria-hidden={index !== page} style={[styles.tall, { width }]}>
          {child}
        </View>
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({ tall: { height: '100%' } });
