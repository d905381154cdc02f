import { useState } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import {
  type ResizableEdge,
  type ResizeDrag,
  resizedByKey,
  startResizeDrag,
} from '@/desktop/window/resize/resizeDrag';
import { keepsColors } from '@/platform/highContrast';
import { keepsWindow } from '@/ui/desktop/windowDrag';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props extends ResizableEdge {
  label: string;
  /** Called on a double click or Enter, to return to the automatic width. */
  onReset?: () => void;
  /** Places the handle to the right of the edge, where it covers no scroll bar. */
  style: StyleProp<ViewStyle>;
  testID?: string;
}

interface HandleEvent<Native> {
  currentTarget: HTMLElement;
  nativeEvent: Native;
  preventDefault(): void;
}

/**
 * The movable edge between two panes, for pointer and keyboard. Change its `key` when the account
 * or the available width changes, to end a running drag.
 */
export function DesktopResizeHandle({ label, onReset, style, testID, ...edge }: Props) {
  const styles = useStyles();
  const [drag, setDrag] = useState<ResizeDrag | null>(null);
  const [isHovered, setHovered] = useState(false);
  const [isFocused, setFocused] = useState(false);

  const end = (how: 'finish' | 'cancel') => {
    setDrag(null);
    drag?.[how]();
  };

  /** React Native's types lack some of the browser's properties, so these are passed as a plain object. */
  const events = {
    tabIndex: 0,
    'aria-orientation': 'vertical',
    'aria-valuemin': edge.minimum,
    'aria-valuemax': edge.maximum,
    'aria-valuenow': Math.round(edge.width),
    ...keepsWindow,
    onPointerDown({ currentTarget, nativeEvent }: HandleEvent<PointerEvent>) {
      if (nativeEvent.button !== 0) return;
      currentTarget.setPointerCapture(nativeEvent.pointerId);
      setDrag(startResizeDrag(edge, nativeEvent));
    },
    onPointerMove: ({ nativeEvent }: HandleEvent<PointerEvent>) => drag?.move(nativeEvent),
    onPointerUp: () => end('finish'),
    onPointerCancel: () => end('cancel'),
    onPointerEnter: () => setHovered(true),
    onPointerLeave: () => setHovered(false),
    onFocus: ({ currentTarget }: HandleEvent<FocusEvent>) =>
      setFocused(currentTarget.matches(':focus-visible')),
    onBlur: () => setFocused(false),
    onClick: ({ nativeEvent }: HandleEvent<MouseEvent>) => nativeEvent.detail === 2 && onReset?.(),
    onKeyDown(event: HandleEvent<KeyboardEvent>) {
      const { key } = event.nativeEvent;
      const width = resizedByKey(edge, key);
      if (width !== null) edge.onCommit(width);
      else if (key === 'Escape' && drag) end('cancel');
      else if (key === 'Enter' && onReset) onReset();
      else return;
      event.preventDefault();
    },
  };

  return (
    <View
      role="separator"
      aria-label={label}
      testID={testID}
      style={[styles.handle, style]}
      {...(events as object)}
    >
      {drag && <View style={styles.shield} />}
      <View
        {...keepsColors}
        style={[styles.line, isHovered && styles.hovered, isFocused && styles.focused]}
      />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  handle: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    width: 6,
    zIndex: 60,
    // The line on the edge shows the focus, so no outline is needed.
    outlineStyle: 'none' as 'solid',
    userSelect: 'none',
    touchAction: 'none',
    cursor: 'col-resize' as 'pointer',
  },
  /** Covers the window during a drag, because a conversation's iframe would take the pointer's events. */
  shield: { position: 'fixed' as 'absolute', inset: 0 },
  line: { height: '100%', width: 2 },
  hovered: { backgroundColor: colors.groupedSeparator },
  focused: { backgroundColor: colors.brand },
}));
