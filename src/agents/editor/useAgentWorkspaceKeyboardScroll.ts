import { useMemo, useRef } from 'react';
import type { ScrollView, TextInput } from 'react-native';
import type { ScreenProps } from '@/ui/frame/Screen';

const MARGIN = 24;

/**
 * Keeps the field that has the focus in view. `Screen` makes its scroll area shorter by the keyboard,
 * so it is enough to look again whenever that area or the field changes size. Not when other content
 * does: a press on a chip leaves the focus where it is, and must not scroll back to it.
 */
export function useAgentWorkspaceKeyboardScroll() {
  const scrollRef = useRef<ScrollView>(null);
  return useMemo(() => {
    let focused: TextInput | null = null;
    let offset = 0;

    function reveal(): void {
      const scroll = scrollRef.current;
      focused?.measureInWindow((_x, top, _width, height) => {
        scroll?.getNativeScrollRef()?.measureInWindow((_areaX, areaTop, _areaWidth, areaHeight) => {
          const hidden = top + height + MARGIN - (areaTop + areaHeight);
          if (hidden > 0) scroll.scrollTo({ y: offset + hidden });
        });
      });
    }

    const scrollProps: ScreenProps['scrollProps'] = {
      ref: scrollRef,
      onLayout: reveal,
      scrollEventThrottle: 16,
      onScroll({ nativeEvent }) {
        offset = nativeEvent.contentOffset.y;
      },
    };
    function revealFocusedField(field: TextInput | null): void {
      focused = field;
      reveal();
    }
    return { scrollProps, revealFocusedField };
  }, []);
}
