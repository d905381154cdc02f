import { Pressable, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { surface } from '@/platform/surface';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  role: 'radio' | 'checkbox';
  title: string;
  hint?: string;
  checked: boolean;
  disabled?: boolean;
  onPress: () => void;
  testID?: string;
}

const MARKS = {
  radio: { on: 'radio-button-on', off: 'radio-button-off' },
  checkbox: { on: 'checkbox', off: 'square-outline' },
} as const;

const isDesktop = surface === 'desktop';

/**
 * One option of an agent's settings. On the desktop, a selected option has another background, and a selected
 * radio option ends in a check mark.
 */
export function OptionRow({ title, hint, checked, ...row }: Props) {
  const styles = useStyles();
  const endsInCheck = isDesktop && row.role === 'radio';
  return (
    <Pressable
      {...row}
      accessibilityLabel={hint ? `${title}\n${hint}` : title}
      aria-checked={checked}
      style={({ pressed }) => [
        styles.row,
        isDesktop && styles.bordered,
        isDesktop && checked && styles.highlighted,
        pressed && styles.dimmed,
      ]}
    >
      {!endsInCheck && (
        <Icon
          name={MARKS[row.role][checked ? 'on' : 'off']}
          size={22}
          tone={!checked ? 'tertiary' : isDesktop ? 'primary' : 'brand'}
          style={row.disabled && styles.dimmed}
        />
      )}
      <View style={styles.words}>
        <Text step="secondary" style={row.disabled && styles.dimmed}>
          {visibleSentence(title)}
        </Text>
        {hint ? (
          <Text step="metadata" tone={isDesktop && checked ? 'primary' : 'secondary'}>
            {hint}
          </Text>
        ) : null}
      </View>
      {endsInCheck && checked && <Icon name="checkmark" size={18} />}
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  row: { minHeight: 44, flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 6 },
  bordered: {
    marginBottom: 6,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: 8,
    borderColor: colors.border,
  },
  highlighted: { backgroundColor: colors.selectionBackground },
  dimmed: { opacity: 0.55 },
  words: { flex: 1, gap: 2 },
}));
