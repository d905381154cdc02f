import { useMemo } from 'react';
import { View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { keepsColors } from '@/platform/highContrast';
import { Spinner } from '@/ui/status/Spinner';
import { fixedColors } from '@/ui/theme/fixedColors';
import { lightColors } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { qrOutline } from './qrOutline';

export interface QrCodeProps {
  /** While the text is empty, a spinner is shown instead of the code. */
  text: string;
  /** The width of the code with its margin, without the card around it. */
  size: number;
  /** The width of the empty edge in _modules_, the squares of a QR code. */
  margin?: number;
  /** Read out in place of the code. */
  label: string;
  testID?: string;
}

/** A QR code on a card that is white in both themes. */
export function QrCode({ text, size, margin = 1, label, testID }: QrCodeProps) {
  const styles = useStyles();
  const outline = useMemo(() => (text ? qrOutline(text, margin) : null), [text, margin]);
  const square = { width: size, height: size };
  return (
    <View {...keepsColors} style={styles.card}>
      {outline ? (
        <View accessible role="img" aria-label={label} testID={testID}>
          <Svg {...square} viewBox={`0 0 ${outline.side} ${outline.side}`}>
            <Path d={outline.path} fill={fixedColors.ink} />
          </Svg>
        </View>
      ) : (
        <Spinner aria-label={label} color={lightColors.brand} style={square} />
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  card: {
    alignSelf: 'center',
    padding: 10,
    borderWidth: 1,
    borderRadius: 16,
    borderColor: colors.border,
    backgroundColor: fixedColors.paper,
  },
}));
