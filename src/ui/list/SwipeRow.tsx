import {
  createContext,
  memo,
  type ReactNode,
  use,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import {
  type AccessibilityProps,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import ReanimatedSwipeable, {
  type SwipeableMethods,
} from 'react-native-gesture-handler/ReanimatedSwipeable';
import Animated, { interpolate, type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { Pressable } from '@/platform/pressable';
import { getSessionSwipeableLeftDragOffset } from '@/ui/frame/backGestures';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { useTheme } from '@/ui/theme/theme';
import { useLatest } from '@/ui/useLatest';

interface SwipeAction {
  name: string;
  label: string;
  destructive?: boolean;
  onPress(): void;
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

// `ReanimatedSwipeable` creates its gestures anew whenever it renders. Therefore its props should not
// change: it gets the constant `CONTENT_SLOT` as its child, and the row's real content through a context.
const Swipeable = memo(ReanimatedSwipeable);
const RowContent = createContext<ReactNode>(null);
const ContentSlot = () => use(RowContent);
const CONTENT_SLOT = <ContentSlot />;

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
    actions,
    ...look
  } = props;
  const { backgroundColor = colors.bg, pressedColor = colors.surfaceHover, style, ...row } = look;
  const { swipeable, isOpen, wasDragged, close, events } = useSwipe(id);
  const latestOnDelete = useLatest(onDelete);
  const actionTestID = row.testID && `${row.testID}-delete`;

  const renderAction = useCallback(
    (_progress: SharedValue<number>, drag: SharedValue<number>) => (
      <Pressable
        role="button"
        accessibilityLabel={deleteLabel}
        aria-hidden={!isOpen}
        disabled={!isOpen}
        onPress={() => {
          close();
          latestOnDelete()?.();
        }}
        style={[styles.action, { width: deleteWidth }]}
        testID={actionTestID}
      >
        <GrowingBin drag={drag} />
      </Pressable>
    ),
    [deleteLabel, deleteWidth, isOpen, actionTestID, close, latestOnDelete],
  );

  const renderTextActions = () => (
    <View style={styles.inOrder}>
      {actions?.map(({ name, label, destructive, onPress: act }) => (
        <Pressable
          key={name}
          role="button"
          aria-hidden={!isOpen}
          disabled={!isOpen || row.disabled}
          onPress={() => {
            close();
            act();
          }}
          style={[
            styles.action,
            styles.words,
            !destructive && { backgroundColor: fixedColors.action },
          ]}
          testID={row.testID && `${row.testID}-${name}`}
        >
          <Text step="compactAction" tone="onColor">
            {label}
          </Text>
        </Pressable>
      ))}
    </View>
  );

  const spokenActions: Record<string, (() => void) | undefined> = {
    activate: onPress,
    longpress: onLongPress,
    delete: onDelete,
    ...Object.fromEntries(actions?.map(({ name, onPress: act }) => [name, act]) ?? []),
  };

  // Ignores the click that a browser reports when a mouse drag ends on the row.
  const unlessSwiped = (act?: () => void) => () => {
    if (wasDragged.current) return;
    closeOpenRow?.();
    if (!isOpen) act?.();
  };

  const content = (
    <Pressable
      role="button"
      accessibilityActions={[
        { name: 'activate' },
        ...(onLongPress ? [{ name: 'longpress' }] : []),
        ...(onDelete ? [{ name: 'delete', label: deleteLabel }] : []),
        ...(actions?.map(({ name, label }) => ({ name, label })) ?? []),
      ]}
      onAccessibilityAction={({ nativeEvent }) => spokenActions[nativeEvent.actionName]?.()}
      {...row}
      onPress={unlessSwiped(onPress)}
      onLongPress={onLongPress && unlessSwiped(onLongPress)}
      style={({ pressed }) => [
        styles.row,
        style,
        { backgroundColor: pressed && onPress ? pressedColor : backgroundColor },
      ]}
    />
  );

  return (
    <RowContent value={content}>
      <Swipeable
        ref={swipeable}
        enabled={!row.disabled && !!(onDelete || actions)}
        friction={2}
        rightThreshold={28}
        overshootRight={false}
        dragOffsetFromLeftEdge={getSessionSwipeableLeftDragOffset(isOpen)}
        renderRightActions={actions ? renderTextActions : onDelete && renderAction}
        {...events}
      >
        {CONTENT_SLOT}
      </Swipeable>
    </RowContent>
  );
}

function useSwipe(id: string) {
  const swipeable = useRef<SwipeableMethods>(null);
  const wasDragged = useRef(false);
  const [isOpen, setIsOpen] = useState(false);
  const close = useCallback(() => swipeable.current?.close(), []);

  const events = useMemo(() => {
    const startDrag = () => {
      wasDragged.current = true;
      if (closeOpenRow !== close) closeOpenRow?.();
    };
    const settle = (open: boolean) => () => {
      if (open) closeOpenRow = close;
      else if (closeOpenRow === close) closeOpenRow = null;
      // Runs only after the click that a browser reports at the end of a mouse drag, so that this click is
      // still ignored.
      setTimeout(() => {
        wasDragged.current = false;
        setIsOpen(closeOpenRow === close);
      });
    };
    return {
      onSwipeableOpenStartDrag: startDrag,
      onSwipeableCloseStartDrag: startDrag,
      onSwipeableWillOpen: settle(true),
      onSwipeableWillClose: settle(false),
    };
  }, [close]);

  // biome-ignore lint/correctness/useExhaustiveDependencies(id): the row closes when it gets another record
  useLayoutEffect(
    () => () => {
      if (closeOpenRow !== close) return;
      closeOpenRow = null;
      swipeable.current?.reset();
      setIsOpen(false);
    },
    [id, close],
  );

  return { swipeable, isOpen, wasDragged, close, events };
}

function GrowingBin({ drag }: { drag: SharedValue<number> }) {
  const growing = useAnimatedStyle(() => ({
    transform: [{ scale: interpolate(drag.value, [-80, 0], [1, 0.5], 'clamp') }],
  }));
  return (
    <Animated.View style={growing}>
      <Icon name="trash-outline" size={22} tone="onColor" />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  // For browsers: draws the focus ring inside the row, where it is not cut off, and keeps a mouse drag from
  // selecting the text.
  row: { outlineOffset: -2, userSelect: 'none' },
  action: { alignItems: 'center', justifyContent: 'center', backgroundColor: fixedColors.deletion },
  inOrder: { flexDirection: 'row' },
  words: { minWidth: 76, paddingHorizontal: 12 },
});
