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
  /** Called when a swipe has ended on another page. */
  onPage(page: number): void;
  /** False while another screen covers this one. The pager then does not scroll or call `onPage`. */
  presented: boolean;
  children: ReactNode;
}

/**
 * A swipe counts as ended when the pages have not moved for this long. Browsers have no event for
 * the end of a swipe.
 */
const REST_MS = 80;
/**
 * If the pages stop between two positions, a finger is still holding them. Pages that are off their
 * position by less than this part of their width count as being in position.
 */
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
        // When a page is added, the pager can scroll there only after the wider content has been
        // measured.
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
