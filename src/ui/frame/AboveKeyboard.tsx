import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Keyboard, type KeyboardEvent, type StyleProp, View, type ViewStyle } from 'react-native';
import { os } from '@/platform/os';

/**
 * Only an iPhone tells before its keyboard moves. It also has an event of its own for a keyboard that grows
 * while it is up, as a Chinese one does for its row of suggestions.
 */
const [SHOW, HIDE] =
  os === 'ios'
    ? (['keyboardWillChangeFrame', 'keyboardWillHide'] as const)
    : (['keyboardDidShow', 'keyboardDidHide'] as const);

/** An iPhone that fades its keyboard in and out gives 0 when there is none. */
const topOfKeyboard = (): number | undefined =>
  (Keyboard.isVisible() && Keyboard.metrics()?.screenY) || undefined;

interface Props {
  enabled?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/**
 * Leaves the part of itself empty that the keyboard covers. React Native's `KeyboardAvoidingView` is right
 * only at the top of the screen: it takes its place in its parent for its place on the screen.
 */
export function AboveKeyboard({ enabled = true, style, children }: Props) {
  const view = useRef<View>(null);
  const keyboardTop = useRef(topOfKeyboard());
  const [covered, setCovered] = useState(0);

  const cover = (height: number, event?: KeyboardEvent) => {
    if (event && enabled && height !== covered) Keyboard.scheduleLayoutAnimation(event);
    setCovered(height);
  };
  const makeRoom = (event?: KeyboardEvent) => {
    const top = keyboardTop.current;
    if (top === undefined) return cover(0, event);
    view.current?.measureInWindow((_x, y, _width, height) =>
      cover(Math.max(0, y + height - top), event),
    );
  };

  const follow = useEffectEvent((event: KeyboardEvent, top?: number) => {
    keyboardTop.current = top || undefined;
    makeRoom(event);
  });
  useEffect(() => {
    const shown = Keyboard.addListener(SHOW, (event) =>
      follow(event, event.endCoordinates.screenY),
    );
    const hidden = Keyboard.addListener(HIDE, (event) => follow(event));
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);

  return (
    <View
      ref={view}
      onLayout={() => makeRoom()}
      style={[style, enabled && { paddingBottom: covered }]}
    >
      {children}
    </View>
  );
}
