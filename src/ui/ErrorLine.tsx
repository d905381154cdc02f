import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useTheme } from './theme';
import { mobileTypography } from './typography';

interface Props {
  /** Nothing is drawn while it is empty. */
  text: string | null | undefined;
  centred?: boolean;
  style?: StyleProp<TextStyle>;
  testID?: string;
}

/** Says what went wrong, to screen readers too. */
export function ErrorLine({ text, centred, style, testID }: Props) {
  const { colors } = useTheme();
  if (!text) return null;
  return (
    <Text
      role="alert"
      accessibilityLiveRegion="polite"
      style={[
        mobileTypography.secondary,
        { color: colors.errorText, textAlign: centred ? 'center' : 'left' },
        style,
      ]}
      testID={testID}
    >
      {text}
    </Text>
  );
}
