import type { ReactNode, Ref } from 'react';
import { Pressable, type PressableStateCallbackType, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { Icon, type IconName } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  label: string;
  /** A second line. */
  detail?: string;
  value?: string;
  icon?: IconName;
  /** Stands in the icon's place, as an avatar does. */
  leading?: ReactNode;
  /** Stands in the value's place. */
  trailing?: ReactNode;
  onPress?: () => void;
  /** For a row that unfolds what stands below it. */
  expanded?: boolean;
  /** Makes the row one choice among several. */
  checked?: boolean;
  /** A row that can be pressed has one, unless it is destructive or a choice. */
  chevron?: boolean;
  destructive?: boolean;
  /** Says only that there is nothing. */
  muted?: boolean;
  /** What the row started is still running: it shows so and takes no press. */
  busy?: boolean;
  disabled?: boolean;
  /** What screen readers say in place of label and value. */
  accessibilityLabel?: string;
  rowRef?: Ref<View>;
  testID?: string;
}

/** One line of a `DesktopSection`. One that can be pressed leads on, unfolds or does something. */
export function DesktopRow(props: Props) {
  const { label, value, onPress, checked, busy, disabled, rowRef, testID } = props;
  const styles = useStyles();
  if (!onPress) {
    return (
      <View ref={rowRef} style={styles.row} testID={testID}>
        <Content {...props} />
      </View>
    );
  }
  return (
    <Pressable
      ref={rowRef}
      role={checked === undefined ? 'button' : 'radio'}
      accessibilityLabel={props.accessibilityLabel ?? (value ? `${label}, ${value}` : label)}
      aria-checked={checked}
      aria-expanded={props.expanded}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={onPress}
      testID={testID}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.row,
        !disabled && (hovered || pressed) && styles.lit,
      ]}
    >
      <Content {...props} />
    </Pressable>
  );
}

function Content(props: Props) {
  const { label, detail, value, icon, leading, trailing, onPress, destructive, muted, busy } =
    props;
  const styles = useStyles();
  const { checked, chevron = !!onPress && !destructive && checked === undefined } = props;
  // The second line often says why, and has to be read.
  const dimmed = onPress && props.disabled && !busy && styles.disabled;
  return (
    <>
      {leading ??
        (icon && (
          <Icon name={icon} size={18} tone={destructive ? 'error' : 'secondary'} style={dimmed} />
        ))}
      <View style={styles.words}>
        <Text
          step="desktop.body"
          tone={destructive ? 'error' : muted ? 'secondary' : 'primary'}
          numberOfLines={2}
          style={dimmed}
        >
          {visibleSentence(label)}
        </Text>
        {detail ? (
          <Text step="desktop.metadata" tone="secondary" numberOfLines={2}>
            {detail}
          </Text>
        ) : null}
      </View>
      {trailing}
      {value ? (
        <Text step="desktop.body" tone="secondary" numberOfLines={1} style={styles.value}>
          {visibleSentence(value)}
        </Text>
      ) : null}
      {busy ? (
        <Spinner aria-hidden size="small" />
      ) : (
        <>
          {checked && <Icon name="checkmark" size={16} tone="brand" />}
          {chevron && (
            <Icon
              name={props.expanded ? 'chevron-up' : 'chevron-forward'}
              size={14}
              tone="tertiary"
            />
          )}
        </>
      )}
    </>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderTopWidth: 1,
    borderColor: colors.border,
    outlineColor: colors.brand,
    outlineOffset: -2,
  },
  lit: { backgroundColor: colors.surfaceHover },
  disabled: { opacity: 0.5 },
  words: { flex: 1, minWidth: 0, gap: 1 },
  value: { flexShrink: 1, maxWidth: '60%' },
}));
