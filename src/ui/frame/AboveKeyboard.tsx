import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Keyboard, type KeyboardEvent, type StyleProp, View, type ViewStyle } from 'react-native';
import { os } from '@/platform/os';

/**
 * Only iOS sends events before the keyboard moves. `keyboardWillChangeFrame` is also sent when an open
 * keyboard grows, as a Chinese keyboard does for its row of suggestions.
 */
const [SHOW, HIDE] =
  os === 'ios'
    ? (['keyboardWillChangeFrame', 'keyboardWillHide'] as const)
    : (['keyboardDidShow', 'keyboardDidHide'] as const);

/**
 * The upper edge of the keyboard on the screen, or undefined if no keyboard is open. A 0 also means that no
 * keyboard is open: iPhones report it if the keyboard fades in and out (an accessibility setting).
 */
const topOfKeyboard = (): number | undefined =>
  (Keyboard.isVisible() && Keyboard.metrics()?.screenY) || undefined;

interface Props {
  enabled?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/**
 * Adds padding where the keyboard covers the view. React Native's `KeyboardAvoidingView` works only at the
 * top of the screen, because it uses its position in its parent instead of its position on the screen.
 */
export function AboveKeyboard({ enabled = true, style, children }: Props) {
  const view = useRef<View>(null);
  const keyboardTop = useRef(topOfKeyboard());
  const [covered, setCovered] = useState(0);

  const cover = (height: number, event?: KeyboardEvent) => {
    if (event && enabled && height !== covered) Keyboard.scheduleLayoutAnimation(event);
    setCovered(height);
  };
  const avoidKeyboard = (event?: KeyboardEvent) => {
    const top = keyboardTop.current;
    if (top === undefined) return cover(0, event);
    view.current?.measureInWindow((_x, y, _width, height) =>
      cover(Math.max(0, y + height - top), event),
    );
  };

  const onKeyboardEvent = useEffectEvent((event: KeyboardEvent, top?: number) => {
    keyboardTop.current = top || undefined;
    avoidKeyboard(event);
  });
  useEffect(() => {
    const shown = Keyboard.addListener(SHOW, (event) =>
      onKeyboardEvent(event, event.endCoordinates.screenY),
    );
    const hidden = Keyboard.addListener(HIDE, (event) => onKeyboardEvent(event));
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);

  return (
    <View
      ref={view}
      onLayout={() => avoidKeyboard()}
      style={[style, enabled && { paddingBottom: covered }]}
    >
      {children}
    </View>
  );
}
