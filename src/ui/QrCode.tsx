import { useMemo } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { fixedColors } from './fixedColors';
import { qrOutline } from './qrOutline';
import { lightColors, useTheme } from './theme';

export interface QrCodeProps {
  /** While it is empty a spinner holds the code's place. */
  text: string;
  /** Of the code with its margin; the frame comes on top. */
  size: number;
  /** In modules. */
  margin?: number;
  /** Read out in place of the code. */
  label: string;
  testID?: string;
}

/** A text for another device's camera, on a white card in either theme. */
export function QrCode({ text, size, margin = 1, label, testID }: QrCodeProps) {
  const { colors } = useTheme();
  const outline = useMemo(() => (text ? qrOutline(text, margin) : null), [text, margin]);
  const square = { width: size, height: size };
  return (
    <View style={[styles.card, { borderColor: colors.border }]}>
      {outline ? (
        <View accessible role="img" aria-label={label} testID={testID}>
          <Svg {...square} viewBox={`0 0 ${outline.side} ${outline.side}`}>
            <Path d={outline.path} fill={fixedColors.ink} />
          </Svg>
        </View>
      ) : (
        <ActivityIndicator aria-label={label} color={lightColors.brand} style={square} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    alignSelf: 'center',
    padding: 10,
    borderWidth: 1,
    borderRadius: 16,
    backgroundColor: fixedColors.paper,
  },
});
