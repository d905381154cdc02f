import type { StyleProp, TextStyle } from 'react-native';
import { Text } from '@/ui/Text';
import { useLiveText } from './useLiveText';

interface Props {
  /** While there is no text, nothing is shown. */
  text: string | false | null | undefined;
  centred?: boolean;
  style?: StyleProp<TextStyle>;
  testID?: string;
}

/** Says what went wrong, to screen readers too. */
export function ErrorLine({ text, centred, style, testID }: Props) {
  useLiveText(text);
  if (!text) return null;
  return (
    <Text
      role="alert"
      accessibilityLiveRegion="polite"
      step="secondary"
      tone="error"
      centred={centred}
      style={style}
      testID={testID}
    >
      {text}
    </Text>
  );
}
