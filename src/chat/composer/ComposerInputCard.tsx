/*
 * Draws a composer's card: a multiline input, a notice once the text reaches its maximum length,
 * and a toolbar with the plus button and the actions. The caller owns the text, which leaves
 * through `onChangeText` and comes back as `value`. The card itself keeps only the focus, the
 * height of the content and a note that text has arrived without focus. `useGrowingInput` turns
 * the content height into the input's size. The handlers for keys, text, focus and blur do the
 * card's own work first and then call the caller's.
 */
import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { TextInput, type TextInputProps, type TextStyle, View } from 'react-native';
import { runtimePlatform } from '@/platform/os';
import { desktopComposerMetrics } from '@/ui/desktop/desktopTokens';
import { noteTyping } from '@/ui/input/typing';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { withOpacity } from '@/ui/theme/withOpacity';
import { PLUS_SIZE } from './ComposerPlus';
import { focusDesktopComposerBlankArea } from './desktop/composerFocus';
import {
  COMPOSER_TEXT_INPUT_PADDING,
  getComposerTextInputBounds,
  resolveComposerInputStyleHeight,
  resolveComposerTextInputHeight,
} from './field/inputHeight';
import { useKeptCursor } from './field/useKeptCursor';
import { useMeasuredHeight } from './field/useMeasuredHeight';

interface ComposerInputCardProps extends Omit<TextInputProps, 'style'> {
  value: string;
  /** Its line height decides how high the input may grow. */
  inputStyle?: TextStyle;
  inputRef?: RefObject<TextInput | null>;
  /** Whether the card looks focused. If undefined, the input's own events decide. */
  inputFocused?: boolean;
  /** The plus button with its menu, in front of the toolbar. */
  plus?: ReactNode;
  /**
   * They take the width that the right actions leave, and may be squeezed below the width of their
   * content.
   */
  leftActions?: ReactNode;
  rightActions?: ReactNode;
  /**
   * Makes the card and its padding smaller. With `desktop`, the minimum height, radius and input
   * bounds come from the desktop metrics instead.
   */
  compact?: boolean;
  desktop?: boolean;
}

/** A text input that grows to five lines, above a toolbar. */
export function ComposerInputCard(props: ComposerInputCardProps) {
  const { inputRef, inputFocused, plus, leftActions, rightActions, ...rest } = props;
  // Takes out the card's own props, so that `input` holds just what the `TextInput` may receive.
  const { inputStyle, compact = false, desktop = false, ...input } = rest;
  const styles = useStyles();
  const { colors } = useTheme();
  const { t } = useTranslation();
  const ownRef = useRef<TextInput>(null);
  // The ref that the card uses throughout, so that focus and cursor work with or without a ref
  // from the caller.
  const field = inputRef ?? ownRef;
  const [hasFocus, setHasFocus] = useState(false);
  // A given `false` also wins over the input's events. Only undefined falls back to them.
  const focused = inputFocused ?? hasFocus;
  const { size, ...growing } = useGrowingInput(props);

  useKeptCursor(field, input.value, input.selection !== undefined);
  const fitToText = useMeasuredHeight(field, input.value);

  const isEmpty = input.value === '';
  const filledWithoutFocus = useRef(false);
  // Runs when the text changes between empty and filled, not at each key. The first typed letter
  // finds the field focused and leaves the note false. A draft restored while the focus is
  // elsewhere sets it, and clearing the text resets it.
  useEffect(() => {
    filledWithoutFocus.current = !isEmpty && !field.current?.isFocused();
  }, [isEmpty, field]);
  /**
   * Puts the cursor at the end of a text that the app has filled in while the focus was elsewhere. A
   * browser would leave the cursor at the beginning.
   */
  function placeCursor(): void {
    // Only in browsers is the ref a DOM text area with `setSelectionRange`.
    if (runtimePlatform !== 'web' || !filledWithoutFocus.current) return;
    // The note is used up by the first focus. Otherwise each return to the field would move the
    // cursor away from where the person left it.
    filledWithoutFocus.current = false;
    // Equal start and end give a cursor without a selection: for "hello" both are 5.
    const { length } = input.value;
    (field.current as unknown as HTMLTextAreaElement).setSelectionRange(length, length);
  }

  const card = useRef<View>(null);
  // An undefined `editable` counts as editable, as it does for `TextInput`.
  const focusesOnPress = desktop && input.editable !== false;
  // Listens on the card's DOM element, since the blank area around the input belongs to the card.
  // The cleanup removes the very same function, so no old listener stays behind when the condition
  // or the field changes.
  useEffect(() => {
    if (!focusesOnPress) return;
    const element = card.current as unknown as HTMLElement | null;
    const focus = (event: MouseEvent) =>
      focusDesktopComposerBlankArea(event, () => field.current?.focus());
    element?.addEventListener('mousedown', focus);
    return () => element?.removeEventListener('mousedown', focus);
  }, [focusesOnPress, field]);

  return (
    <View
      ref={card}
      style={[
        styles.card,
        compact && styles.compact,
        focused && styles.focused,
        desktop && [styles.desktop, focused && styles.desktopFocused],
      ]}
    >
      <TextInput
        placeholderTextColor={desktop ? colors.textSecondary : colors.textTertiary}
        {...input}
        {...growing}
        ref={field}
        onLayout={fitToText}
        multiline
        disableFullscreenUI
        // The app may put a longer text into the field, such as a refused message. Android would cut this
        // text.
        maxLength={input.maxLength && Math.max(input.maxLength, input.value.length)}
        onKeyPress={(event) => {
          // This handler and the three below replace those spread from `input`, so each must call
          // the caller's own, or the caller would no longer hear of the event.
          noteTyping();
          input.onKeyPress?.(event);
        }}
        onChangeText={(text) => {
          noteTyping();
          input.onChangeText?.(text);
        }}
        onFocus={(event) => {
          setHasFocus(true);
          placeCursor();
          input.onFocus?.(event);
        }}
        onBlur={(event) => {
          setHasFocus(false);
          input.onBlur?.(event);
        }}
        style={[styles.input, growsWithItsText, inputStyle, size]}
      />
      {!!input.maxLength && input.value.length >= input.maxLength && (
        <Text role="status" step="metadata" tone="secondary" style={styles.limit}>
          {/* Typed and pasted text is cut. Dictated text and messages that have returned may be
              longer. */}
          {input.value.length > input.maxLength
            ? t('composer_over_full')
            : t('composer_full', { max: input.maxLength })}
        </Text>
      )}
      <View>
        {plus}
        <View
          style={[styles.toolbar, desktop && styles.desktopToolbar, !!plus && styles.besidePlus]}
        >
          <View style={[styles.actions, styles.left]}>{leftActions}</View>
          <View style={styles.actions}>{rightActions}</View>
        </View>
      </View>
    </View>
  );
}

/**
 * Works in a circle: the input reports its content height, the state keeps it, and the next render
 * derives the input's height from it.
 */
function useGrowingInput({ value, inputStyle, compact = false, desktop }: ComposerInputCardProps) {
  const [contentHeight, setContentHeight] = useState(0);
  // Forgets the height of a text that is gone, so that the next text doesn't start with it.
  // Setting state while rendering makes React render again at once, and the check for a height
  // above 0 ends the repetition.
  if (!value && contentHeight > 0) setContentHeight(0);

  const lineHeight = inputStyle?.lineHeight;
  const { inputMinHeight, inputMaxHeight } = desktopComposerMetrics;
  // The desktop bounds are fixed. The others depend on the compact layout and the line height.
  const bounds = desktop
    ? { minHeight: inputMinHeight, maxHeight: inputMaxHeight }
    : getComposerTextInputBounds(compact, lineHeight);
  const height = resolveComposerTextInputHeight({ contentHeight, value, compact, lineHeight });
  const onContentSizeChange: TextInputProps['onContentSizeChange'] = ({ nativeEvent }) =>
    setContentHeight(nativeEvent.contentSize.height);
  // The bounds go into the style beside the height, so layout also holds the height within them.
  // Scrolling starts when the maximum is reached: with a maximum of 120, a height of 96 doesn't
  // scroll and one of 120 does.
  return {
    size: { ...bounds, height: resolveComposerInputStyleHeight(runtimePlatform, value, height) },
    scrollEnabled: height >= bounds.maxHeight,
    onContentSizeChange,
  };
}

/** Lets the field grow with its text in browsers. Phones ignore this style. */
const growsWithItsText = { fieldSizing: 'content' } as TextStyle;

/**
 * The plus button is positioned absolutely and takes no room in the toolbar's row. `besidePlus`
 * therefore leaves 36 + 2 = 38 points on the left, and its minimum height of 40 leaves 2 points
 * above and below the button.
 */
const useStyles = themedStyles((colors, isDark) => ({
  card: {
    minHeight: 82,
    gap: 2,
    paddingTop: 10,
    paddingBottom: 6,
    paddingHorizontal: 6,
    borderWidth: 1,
    borderRadius: 22,
    borderColor: isDark ? colors.border : colors.selectionBackgroundInactive,
    backgroundColor: isDark ? colors.surface : colors.bg,
    boxShadow: '0px 1px 6px rgba(0, 0, 0, 0.04)',
  },
  compact: { minHeight: 64, paddingTop: 6, paddingBottom: 4, borderRadius: 16 },
  focused: {
    borderColor: withOpacity(colors.brand, 0.5),
    boxShadow: '0px 2px 12px rgba(0, 0, 0, 0.09)',
  },
  desktop: {
    minHeight: desktopComposerMetrics.minHeight,
    gap: 0,
    paddingBottom: 0,
    borderRadius: desktopComposerMetrics.radius,
  },
  desktopFocused: { borderColor: colors.brand },
  limit: { paddingHorizontal: 10 },
  input: {
    color: colors.text,
    paddingHorizontal: 10,
    // Both paddings are set, since iOS adds one above several lines if the style has none.
    paddingTop: COMPOSER_TEXT_INPUT_PADDING / 2,
    paddingBottom: COMPOSER_TEXT_INPUT_PADDING / 2,
    textAlignVertical: 'top',
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  toolbar: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  besidePlus: { minHeight: 40, marginLeft: PLUS_SIZE + 2 },
  desktopToolbar: { height: desktopComposerMetrics.toolbarHeight },
  actions: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  left: { flex: 1, minWidth: 0, gap: 2 },
}));
