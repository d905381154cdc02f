import type { ReactNode } from 'react';
import { View } from 'react-native';
import { AboveKeyboard } from '@/ui/frame/AboveKeyboard';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import { DimmedModal } from './DimmedModal';

interface Props {
  title: string;
  /** Called for the system's back button. */
  onRequestClose(): void;
  onPressBeside?(): void;
  onShow?(): void;
  testID?: string;
  children: ReactNode;
}

/** A card with a title above the dimmed screen. It is open while it is mounted. */
export function CentredDialog({ title, testID, children, ...on }: Props) {
  const styles = useStyles();
  return (
    <DimmedModal label={title} {...on}>
      <AboveKeyboard style={styles.layer}>
        <View accessibilityViewIsModal style={styles.card} testID={testID}>
          <Text role="heading" step="navigationTitle">
            {title}
          </Text>
          {children}
        </View>
      </AboveKeyboard>
    </DimmedModal>
  );
}

const useStyles = themedStyles((colors) => ({
  layer: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 20,
    pointerEvents: 'box-none',
  },
  card: {
    width: '100%',
    maxWidth: metrics.dialog.maxWidth,
    flexShrink: 1,
    padding: metrics.dialog.padding,
    gap: 16,
    borderRadius: metrics.dialog.radius,
    borderWidth: metrics.dialog.borderWidth,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors[metrics.card.ground],
    boxShadow: '0px 12px 40px rgba(0, 0, 0, 0.18)',
  },
}));
