import type { ReactNode } from 'react';
import { View } from 'react-native';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { desktopControlMetrics } from './desktopTokens';

interface Props {
  title?: string;
  /** Stands at the end of the title's line. */
  action?: ReactNode;
  testID?: string;
  children: ReactNode;
}

/** A framed group of `DesktopRow`s. */
export function DesktopSection({ title, action, testID, children }: Props) {
  const styles = useStyles();
  return (
    <View style={styles.section} testID={testID}>
      {(title || action) && (
        <View style={styles.heading}>
          <Text role="heading" step="desktop.sectionTitle" tone="secondary" style={styles.title}>
            {title}
          </Text>
          {action}
        </View>
      )}
      <View style={styles.frame}>
        <View style={styles.rows}>{children}</View>
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  section: { gap: 8 },
  heading: { minHeight: 24, flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flex: 1, paddingLeft: 4 },
  frame: {
    borderWidth: 1,
    borderRadius: desktopControlMetrics.radiusContainer,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors.bg,
    overflow: 'hidden',
  },
  // Every row draws a line above itself; that of whichever comes first is cut off here.
  rows: { marginTop: -1 },
}));
