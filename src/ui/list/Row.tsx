import type { ReactNode, Ref } from 'react';
import {
  type PressableStateCallbackType,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { Pressable } from '@/platform/pressable';
import { Icon, type IconName } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { Tone } from '@/ui/theme/tones';

export interface RowProps {
  title: string;
  titleTone?: Tone;
  icon?: IconName;
  /** Shown in place of the icon, such as an avatar. */
  leading?: ReactNode;
  /** Shown right after the title, such as a dot. */
  mark?: ReactNode;
  /** A second line. */
  detail?: string;
  detailTone?: Tone;
  /** The text is cut after this many lines. */
  titleLines?: number;
  detailLines?: number;
  value?: string;
  valueTone?: Tone;
  /**
   * If the title doesn't fit beside the value and `trailing`, these are shown below the title instead of being
   * cut.
   */
  valueWraps?: boolean;
  /** Shown at the end, before the chevron. */
  trailing?: ReactNode;
  onPress?: () => void;
  /** By default, a row that can be pressed has a chevron, unless it is destructive or a choice. */
  chevron?: boolean;
  /** For a row that opens and closes the content below it. */
  expanded?: boolean;
  /** Set for a row that is one of several choices: whether this choice is the current one. */
  checked?: boolean;
  destructive?: boolean;
  /** While the row's action is running, the row shows a spinner and can't be pressed. */
  busy?: boolean;
  disabled?: boolean;
  /** Read out instead of the row's text, if the row can be pressed. */
  accessibilityLabel?: string;
  accessibilityHint?: string;
  style?: StyleProp<ViewStyle>;
  rowRef?: Ref<View>;
  testID?: string;
}

/** One line of a `Section`. */
export function Row(props: RowProps) {
  const { onPress, checked, busy, disabled, rowRef } = props;
  const styles = useStyles();
  const style = [styles.row, props.style];
  if (!onPress) {
    return (
      <View ref={rowRef} style={style} testID={props.testID}>
        <RowContent {...props} />
      </View>
    );
  }
  return (
    <Pressable
      ref={rowRef}
      role={checked === undefined ? 'button' : 'radio'}
      accessibilityLabel={props.accessibilityLabel}
      accessibilityHint={props.accessibilityHint}
      aria-checked={checked}
      aria-expanded={props.expanded}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={onPress}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        style,
        (pressed || hovered) && styles.lit,
      ]}
      testID={props.testID}
    >
      <RowContent {...props} />
    </Pressable>
  );
}

function RowContent(props: RowProps) {
  const { icon, leading, detail, value, valueTone = 'secondary', destructive, checked } = props;
  const { valueWraps, chevron = !!props.onPress && !destructive && checked === undefined } = props;
  const styles = useStyles();
  const endIcon = checked ? (
    <Icon name="checkmark" size={metrics.row.icon} tone="brand" />
  ) : (
    chevron && (
      <Icon
        name={props.expanded ? 'chevron-up' : 'chevron-forward'}
        size={metrics.row.chevron}
        tone="tertiary"
      />
    )
  );
  const words = (
    <>
      <View style={[styles.words, valueWraps ? styles.first : styles.fill]}>
        {/* Only the title and the icon of a disabled row are dimmed. The detail stays readable, since it may say why. */}
        <View style={[styles.titleLine, props.disabled && styles.dimmed]}>
          <Text
            tone={destructive ? 'error' : props.titleTone}
            numberOfLines={props.titleLines}
            style={styles.title}
          >
            {visibleSentence(props.title)}
          </Text>
          {props.mark}
        </View>
        {detail ? (
          <Text
            step="metadata"
            tone={props.detailTone ?? 'secondary'}
            numberOfLines={props.detailLines}
          >
            {detail}
          </Text>
        ) : null}
      </View>
      {value ? (
        <Text
          step="secondary"
          tone={valueTone}
          numberOfLines={valueWraps ? 2 : 1}
          style={valueWraps ? styles.title : styles.value}
        >
          {visibleSentence(value)}
        </Text>
      ) : null}
      {props.trailing}
    </>
  );
  return (
    <>
      <View style={[styles.line, icon && styles.lineAfterIcon]} />
      {icon ? (
        <Icon
          name={icon}
          size={metrics.row.icon}
          tone={destructive ? 'error' : 'secondary'}
          style={[styles.icon, props.disabled && styles.dimmed]}
        />
      ) : (
        leading
      )}
      {valueWraps ? <View style={styles.wrapping}>{words}</View> : words}
      {props.busy ? <Spinner aria-hidden={!!props.onPress} /> : endIcon}
    </>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: metrics.row.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: metrics.row.gap,
    paddingHorizontal: metrics.row.inset,
    paddingVertical: metrics.row.paddingVertical,
    // Draws a browser's focus ring inside the row, because the card would cut it off.
    outlineOffset: -2,
  },
  lit: { backgroundColor: colors.surfaceHover },
  line: {
    position: 'absolute',
    top: 0,
    left: metrics.row.lineStart,
    right: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors[metrics.row.line],
  },
  lineAfterIcon: { left: metrics.row.lineStartAfterIcon },
  icon: { width: metrics.row.icon + 4 },
  wrapping: {
    flex: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 8,
    rowGap: 2,
  },
  first: { flexShrink: 1, marginRight: 'auto' },
  fill: { flex: 1 },
  words: { gap: 2 },
  dimmed: { opacity: 0.45 },
  titleLine: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  title: { flexShrink: 1, minWidth: 0 },
  value: { maxWidth: '55%', textAlign: 'right' },
}));
