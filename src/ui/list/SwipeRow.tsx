import {
  createContext,
  memo,
  type ReactNode,
  use,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import {
  type AccessibilityProps,
  I18nManager,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { Gesture, GestureDetector, type PanGesture } from 'react-native-gesture-handler';
import Animated, {
  clamp,
  interpolate,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { Pressable } from '@/platform/pressable';
import { getSessionSwipeableLeftDragOffset } from '@/ui/frame/backGestures';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { useTheme } from '@/ui/theme/theme';

interface SwipeAction {
  name: string;
  label?: string;
  destructive?: boolean;
  onPress?(): void;
}

export interface SwipeRowProps extends AccessibilityProps {
  /** The id of the record. When a list reuses the row for another record, the row closes. */
  id: string;
  onPress?(): void;
  /** Opens the row's menu. */
  onLongPress?(): void;
  onHoverIn?(): void;
  onHoverOut?(): void;
  /**
   * Called when the delete button is pressed. `SwipeRow` itself does not ask for confirmation. The row can
   * be swiped only if it has `onDelete` or `actions`.
   */
  onDelete?(): void;
  /** The name of the deletion for screen readers. */
  deleteLabel?: string;
  deleteWidth?: number;
  /** Buttons with a text, shown instead of the delete button. */
  actions?: readonly SwipeAction[];
  disabled?: boolean;
  /** The page's background by default. It must be opaque, because the row covers its actions. */
  backgroundColor?: string;
  pressedColor?: string;
  /** Set if the record is open beside the list. */
  'aria-current'?: true;
  style?: StyleProp<ViewStyle>;
  /** The delete button gets this id with `-delete` after it. */
  testID?: string;
  children: ReactNode;
}

// `GestureDetector` sets up its gesture again whenever it renders, which would slow down scrolling. Therefore
// it does not render again with the row: the row's parts reach it through a context.
const RowParts = createContext<ReactNode>(null);
const Parts = () => use(RowParts);
const SwipeArea = memo(({ gesture }: { gesture: PanGesture }) => (
  <GestureDetector gesture={gesture} touchAction="pan-y">
    <View collapsable={false} style={styles.frame}>
      <Parts />
    </View>
  </GestureDetector>
));

/** How far the row moves when the finger moves by 1. */
const FOLLOW = 0.5;

/** The row opens or closes if it was moved further than this. */
const THRESHOLD = 28;

const SPRING = { mass: 2, stiffness: 700, damping: 75, overshootClamping: true };

/** Closes the open row. Only one row is open at a time. */
let closeOpenRow: (() => void) | null = null;

/** A row of a list. A long press opens its menu, and a swipe to the left shows its actions. */
export function SwipeRow(props: SwipeRowProps) {
  const { colors } = useTheme();
  const {
    id,
    onPress,
    onLongPress,
    onDelete,
    deleteLabel,
    deleteWidth = 76,
    actions: textActions,
    ...look
  } = props;
  const { backgroundColor = colors.bg, pressedColor = colors.surfaceHover, style, ...row } = look;
  const deletion = { name: 'delete', label: deleteLabel, destructive: true, onPress: onDelete };
  const actions: readonly SwipeAction[] = textActions ?? (onDelete ? [deletion] : []);
  const swipe = useSwipe(id, actions.length > 0 && !row.disabled, deleteWidth);
  const { isOpen, offset } = swipe;

  const spokenActions = [
    { name: 'activate', onPress },
    ...(onLongPress ? [{ name: 'longpress', onPress: onLongPress }] : []),
    ...actions,
  ];

  // Ignores the click that a browser reports when a mouse drag ends on the row.
  const unlessSwiped = (act?: () => void) => () => {
    if (swipe.wasDragged.current) return;
    if (isOpen) return swipe.close();
    closeOpenRow?.();
    act?.();
  };

  const parts = (
    <>
      {/* The width of a text must be measured before the swipe. The bin can wait for the first touch. */}
      {(textActions || swipe.wasTouched) && (
        <BehindRow offset={offset} onWidth={swipe.setWidth}>
          {actions.map(({ name, label, destructive, onPress: act }) => (
            <Pressable
              key={name}
              role="button"
              accessibilityLabel={label}
              aria-hidden={!isOpen}
              disabled={!isOpen || row.disabled}
              onPress={() => {
                swipe.close();
                act?.();
              }}
              style={[
                styles.action,
                textActions ? styles.words : { width: deleteWidth },
                !destructive && { backgroundColor: fixedColors.action },
              ]}
              testID={row.testID && `${row.testID}-${name}`}
            >
              {textActions ? (
                <Text step="compactAction" tone="onColor">
                  {label}
                </Text>
              ) : (
                <GrowingBin offset={offset} />
              )}
            </Pressable>
          ))}
        </BehindRow>
      )}
      <Animated.View style={swipe.moved}>
        <Pressable
          role="button"
          accessibilityActions={spokenActions.map(({ name, label }) => ({ name, label }))}
          onAccessibilityAction={({ nativeEvent }) =>
            spokenActions.find(({ name }) => name === nativeEvent.actionName)?.onPress?.()
          }
          {...row}
          onPress={unlessSwiped(onPress)}
          onLongPress={onLongPress && unlessSwiped(onLongPress)}
          style={({ pressed }) => [
            styles.row,
            style,
            { backgroundColor: pressed && onPress ? pressedColor : backgroundColor },
          ]}
        />
      </Animated.View>
    </>
  );

  return (
    <RowParts value={parts}>
      <SwipeArea gesture={swipe.gesture} />
    </RowParts>
  );
}

function useSwipe(id: string, enabled: boolean, initialWidth: number) {
  const [wasTouched, setWasTouched] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  const wasDragged = useRef(false);
  /** 0 while the row is closed, and minus the width of the actions while it is open. */
  const offset = useSharedValue(0);
  /** The offset when the drag began. `isOpen` would be too late if the row is grabbed again at once. */
  const start = useSharedValue(0);
  const width = useSharedValue(initialWidth);

  const row = useMemo(() => {
    const startDrag = () => {
      wasDragged.current = true;
      if (closeOpenRow !== close) closeOpenRow?.();
    };
    const settle = (open: boolean) => {
      if (open) closeOpenRow = close;
      else if (closeOpenRow === close) closeOpenRow = null;
      // Runs only after the click that a browser reports at the end of a mouse drag, so that this click is
      // still ignored.
      setTimeout(() => {
        wasDragged.current = false;
        setIsOpen(closeOpenRow === close);
      });
    };
    const close = () => {
      offset.value = withSpring(0, SPRING);
      settle(false);
    };
    return { startDrag, settle, close };
  }, [offset]);

  const gesture = useMemo(
    () =>
      Gesture.Pan()
        .enabled(enabled)
        .activeOffsetX([-10, getSessionSwipeableLeftDragOffset(isOpen)])
        .onBegin(() => scheduleOnRN(setWasTouched, true))
        .onStart(() => {
          start.value = offset.value;
          scheduleOnRN(row.startDrag);
        })
        .onUpdate(({ translationX }) => {
          offset.value = clamp(start.value + translationX * FOLLOW, -width.value, 0);
        })
        .onEnd(({ translationX, velocityX }) => {
          // A quick swipe counts as if the finger had moved on for 50 ms.
          const distance = (translationX + velocityX * 0.05) * FOLLOW;
          const wasOpen = start.value < -width.value / 2;
          const opens = distance < (wasOpen ? THRESHOLD : -THRESHOLD);
          const velocity = velocityX * FOLLOW;
          offset.value = withSpring(opens ? -width.value : 0, { ...SPRING, velocity });
          scheduleOnRN(row.settle, opens);
        }),
    [enabled, isOpen, offset, start, width, row],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies(id): the row closes when it gets another record
  // biome-ignore lint/correctness/useExhaustiveDependencies(enabled): or when it can't be swiped any more
  useLayoutEffect(
    () => () => {
      if (closeOpenRow !== row.close) return;
      closeOpenRow = null;
      offset.value = 0;
      setIsOpen(false);
    },
    [id, enabled, row, offset],
  );

  const moved = useAnimatedStyle(() => ({ transform: [{ translateX: offset.value }] }), [offset]);
  const setWidth = (measured: number) => {
    width.value = measured;
  };
  return { gesture, offset, moved, isOpen, wasTouched, wasDragged, setWidth, close: row.close };
}

interface BehindRowProps {
  offset: SharedValue<number>;
  onWidth(width: number): void;
  children: ReactNode;
}

function BehindRow({ offset, onWidth, children }: BehindRowProps) {
  const shown = useAnimatedStyle(() => ({ opacity: offset.value === 0 ? 0 : 1 }), [offset]);
  return (
    <Animated.View
      style={[styles.actions, shown]}
      onLayout={({ nativeEvent }) => onWidth(nativeEvent.layout.width)}
    >
      {children}
    </Animated.View>
  );
}

function GrowingBin({ offset }: { offset: SharedValue<number> }) {
  const growing = useAnimatedStyle(
    () => ({ transform: [{ scale: interpolate(offset.value, [-80, 0], [1, 0.5], 'clamp') }] }),
    [offset],
  );
  return (
    <Animated.View style={growing}>
      <Icon name="trash-outline" size={22} tone="onColor" />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  frame: { overflow: 'hidden' },
  // For browsers: draws the focus ring inside the row, where it is not cut off, and keeps a mouse drag from
  // selecting the text.
  row: { outlineOffset: -2, userSelect: 'none' },
  actions: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    // Phones set to a language that is written from right to left swap the two sides.
    [I18nManager.isRTL ? 'left' : 'right']: 0,
    flexDirection: 'row',
  },
  action: { alignItems: 'center', justifyContent: 'center', backgroundColor: fixedColors.deletion },
  words: { minWidth: 76, paddingHorizontal: 12 },
});
