import { StyleSheet, View, type ViewProps } from 'react-native';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';

/** A rounded surface around things that belong together. */
export function Card({ style, ...view }: ViewProps) {
  const styles = useStyles();
  return <View {...view} style={[styles.card, style]} />;
}

const useStyles = themedStyles((colors) => ({
  card: {
    gap: 8,
    padding: metrics.row.inset,
    borderRadius: metrics.card.radius,
    // Separates the card from a plain page, which in the light theme is as white as the card.
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors[metrics.card.border],
    backgroundColor: colors[metrics.card.ground],
  },
}));
