import { useImperativeHandle, useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import type { ScrollPosition, SteadyScrollProps } from './types';

/** The first child is the header, which is not kept in place. */
const HOLD_ROWS = { minIndexForVisible: 1 };

/** On a phone, the system itself keeps the topmost visible row in place when rows are added above it. */
export function SteadyScroll(props: SteadyScrollProps) {
  const { listener, opensAt, onDrag } = props;
  const view = useRef<ScrollView>(null);
  const [isPlaced, setIsPlaced] = useState(false);
  const last = useRef({ offset: 0, viewHeight: 0, contentHeight: 0 }).current;
  /** True while the reader's finger moves the view, and while the view goes on moving afterwards. */
  const isThrown = useRef(false);

  function position(): ScrollPosition {
    const { offset, viewHeight, contentHeight } = last;
    const fromEnd = Math.max(0, contentHeight - viewHeight - offset);
    return { fromEnd, fromStart: Math.max(0, offset), viewHeight };
  }

  function resized(size: Partial<typeof last>): void {
    Object.assign(last, size);
    if (!last.viewHeight || !last.contentHeight) return;
    if (!isPlaced) {
      const y = Math.max(0, last.contentHeight - last.viewHeight - opensAt);
      view.current?.scrollTo({ y, animated: false });
      last.offset = y;
      setIsPlaced(true);
    }
    listener.onResize(position());
  }

  useImperativeHandle(props.ref, () => ({
    toEnd({ animated }) {
      isThrown.current = false;
      view.current?.scrollToEnd({ animated });
    },
  }));

  return (
    <ScrollView
      ref={view}
      maintainVisibleContentPosition={HOLD_ROWS}
      scrollEventThrottle={16}
      onLayout={({ nativeEvent }) => resized({ viewHeight: nativeEvent.layout.height })}
      onContentSizeChange={(_, contentHeight) => resized({ contentHeight })}
      onScroll={({ nativeEvent }) => {
        const { contentOffset, contentSize, layoutMeasurement } = nativeEvent;
        // A screen reader scrolls without a finger, so each move upwards counts as scrolling by the person.
        // But if the content's height has changed, the view has moved by itself, to keep a row in place.
        const goesUp = contentOffset.y < last.offset && contentSize.height === last.contentHeight;
        last.offset = contentOffset.y;
        last.contentHeight = contentSize.height;
        last.viewHeight = layoutMeasurement.height;
        listener.onScroll(position(), isThrown.current || goesUp);
      }}
      onScrollBeginDrag={() => {
        isThrown.current = true;
        listener.onTouch(true);
        onDrag?.();
      }}
      onScrollEndDrag={() => listener.onTouch(false)}
      onMomentumScrollEnd={() => {
        isThrown.current = false;
      }}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.content}
      // Invisible until the view has been scrolled to where it opens.
      style={!isPlaced && styles.unseen}
      testID={props.testID}
    >
      <View collapsable={false}>{props.header}</View>
      {props.children}
      <View collapsable={false}>{props.footer}</View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  content: { flexGrow: 1, justifyContent: 'flex-end' },
  unseen: { opacity: 0 },
});
