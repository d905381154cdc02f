import { useRef } from 'react';
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView,
  type ScrollViewProps,
} from 'react-native';

interface Props extends ScrollViewProps {
  /** Whether the person has pressed a choice. */
  isAnswered: boolean;
}

/**
 * Scrolls an agent's question with its choices. Once the person has pressed a choice, the choices stay in place when
 * the content above them becomes longer or shorter: if the answer fails, an error appears there, and the person may
 * press again without looking.
 */
export function QuestionScroll({ isAnswered, ...props }: Props) {
  const scroller = useRef<ScrollView>(null);
  const measured = useRef({ content: 0, height: 0, offset: 0 });
  /** How much of the content is below the visible part. */
  const hiddenBelow = useRef(0);

  const resize = (size: { content: number } | { height: number }) => {
    const { content, height, offset } = Object.assign(measured.current, size);
    if (isAnswered) {
      const y = Math.max(0, content - height - hiddenBelow.current);
      scroller.current?.scrollTo({ y, animated: false });
    } else {
      hiddenBelow.current = content - height - offset;
    }
  };
  const scroll = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    const { content, height } = measured.current;
    const offset = nativeEvent.contentOffset.y;
    measured.current.offset = offset;
    // When the content becomes shorter, the system may scroll by itself before `resize` is called. Only later scrolling
    // is the person's own.
    const furthest = nativeEvent.contentSize.height - nativeEvent.layoutMeasurement.height;
    if (Math.abs(furthest - (content - height)) < 1)
      hiddenBelow.current = content - height - offset;
  };
  return (
    <ScrollView
      {...props}
      ref={scroller}
      scrollEventThrottle={16}
      onScroll={scroll}
      onLayout={({ nativeEvent }) => resize({ height: nativeEvent.layout.height })}
      onContentSizeChange={(_width, content) => resize({ content })}
    />
  );
}
