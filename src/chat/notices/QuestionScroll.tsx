import { useRef } from 'react';
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView,
  type ScrollViewProps,
} from 'react-native';
import { useOnChange } from '@/ui/useOnChange';

interface Props extends ScrollViewProps {
  /** The question. If it changes, it is shown from its beginning. */
  text: string;
  /** Whether the person has pressed a choice. */
  isAnswered: boolean;
}

/**
 * Scrolls an agent's question with its choices. Once the person has pressed a choice, the choices stay in place when
 * the content above them becomes longer or shorter: if the answer fails, an error appears there, and the person may
 * press again without looking.
 */
export function QuestionScroll({ text, isAnswered, ...props }: Props) {
  const scroller = useRef<ScrollView>(null);
  useOnChange(text, () => scroller.current?.scrollTo({ y: 0, animated: false }));
  const measured = useRef({ content: 0, offset: 0 });

  const resize = (_width: number, content: number) => {
    const before = measured.current.content;
    measured.current.content = content;
    // A question that is drawn for the first time begins at its top.
    if (!isAnswered || !before) return;
    measured.current.offset += content - before;
    scroller.current?.scrollTo({ y: measured.current.offset, animated: false });
  };
  const scroll = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    // When the content becomes shorter, the system may scroll by itself before `resize` is called. Only later scrolling
    // is the person's own.
    if (Math.abs(nativeEvent.contentSize.height - measured.current.content) < 1)
      measured.current.offset = nativeEvent.contentOffset.y;
  };
  return (
    <ScrollView
      {...props}
      ref={scroller}
      scrollEventThrottle={16}
      onScroll={scroll}
      onContentSizeChange={resize}
    />
  );
}
