import { type Ref, useImperativeHandle, useMemo, useRef } from 'react';
import type { HostInstance, ScrollView, ScrollViewProps } from 'react-native';
import { os } from '@/platform/os';

const MARGIN = 24;

/**
 * Keeps the focused field of a scroll area in view when the keyboard makes the area shorter, and when the
 * field grows by a line. Only for iOS, since Android does this by itself.
 */
export function useFieldInView(outerRef: Ref<ScrollView> | undefined) {
  const ref = useRef<ScrollView>(null);
  useImperativeHandle(outerRef, () => ref.current as ScrollView);
  const following = useMemo((): ScrollViewProps => {
    let field: HostInstance | null = null;
    let fieldHeight = 0;
    let offset = 0;

    function reveal(): void {
      field?.measureInWindow((_x, top, _width, height) => {
        fieldHeight = height;
        ref.current?.getNativeScrollRef()?.measureInWindow((_areaX, areaTop, _areaWidth, area) => {
          const hidden = top + height + MARGIN - (areaTop + area);
          if (hidden > 0) ref.current?.scrollTo({ y: offset + hidden });
        });
      });
    }

    return {
      onLayout: reveal,
      // Scrolls only if the field itself has grown. If other content was added, for example by a press on a
      // chip, the area must not scroll back to the field.
      onContentSizeChange: () =>
        field?.measureInWindow((_x, _top, _width, height) => height > fieldHeight && reveal()),
      onFocus({ target }) {
        field = target;
        reveal();
      },
      onBlur() {
        field = null;
      },
      scrollEventThrottle: 16,
      onScroll({ nativeEvent }) {
        offset = nativeEvent.contentOffset.y;
      },
    };
  }, []);
  return { ...(os === 'ios' && following), ref };
}
