import { useMemo } from 'react';
import { View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { Spinner } from '@/ui/status/Spinner';
import { fixedColors } from '@/ui/theme/fixedColors';
import { lightColors } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { qrOutline } from './qrOutline';

export interface QrCodeProps {
  /** While it is empty a spinner holds the code's place. */
  text: string;
  /** The code with its margin; the frame comes on top. */
  size: number;
  /** In modules. */
  margin?: number;
  /** Read out in place of the code. */
  label: string;
  testID?: string;
}

/** A text for another device's camera, on a white card in either theme. */
export function QrCode({ text, size, margin = 1, label, testID }: QrCodeProps) {
  const styles = useStyles();
  const outline = useMemo(() => (text ? qrOutline(text, margin) : null), [text, margin]);
  const square = { width: size, height: size };
  return (
    <View style={styles.card}>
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
