/*
 * Draws one entry of the support page: an icon tile, a title with a text, and an arrow if the
 * entry leads somewhere. The address alone decides whether the entry is a link or a plain row.
 */
import { View } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { WebLink } from '@/web/frame/WebLink';

interface Props {
  icon: IconName;
  title: string;
  text: string;
  /** Empty if there is nothing to open yet. */
  href: string;
}

export function SupportLink({ icon, title, text, href }: Props) {
  const styles = useStyles();
  // Shared by both forms below, so they differ in behaviour and in the arrow, not in layout.
  const row = (
    <>
      <View style={styles.tile}>
        <Icon name={icon} size={22} tone="brand" />
      </View>
      <View style={styles.words}>
        <Text step="sectionTitle">{title}</Text>
        <Text step="secondary" tone="secondary">
          {text}
        </Text>
      </View>
      {href ? <Icon name="chevron-forward" size={18} tone="tertiary" /> : null}
    </>
  );
  // Without an address the row must not react to presses, so it isn't wrapped in a link.
  if (!href) return <View style={styles.row}>{row}</View>;
  return (
    <WebLink href={href} style={({ pressed }) => [styles.row, pressed && styles.pressed]}>
      {row}
    </WebLink>
  );
}

/**
 * `words` takes the width that is left, which pushes the arrow to the right end.
 */
const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: 72,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    paddingVertical: 10,
    paddingHorizontal: 6,
    borderRadius: 14,
  },
  pressed: { backgroundColor: colors.surfaceHover },
  tile: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: colors.brandLight,
  },
  words: { flex: 1, gap: 2 },
}));
