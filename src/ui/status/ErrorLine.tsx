import type { StyleProp, TextStyle } from 'react-native';
import { LiveText } from './LiveText';

interface Props {
  /** While there is no text, nothing is shown. */
  text: string | false | null | undefined;
  centred?: boolean;
  style?: StyleProp<TextStyle>;
  testID?: string;
}

/** Says what went wrong, to screen readers too. */
export function ErrorLine({ text, centred, style, testID }: Props) {
  if (!text) return null;
  return (
    <LiveText
      role="alert"
      step="secondary"
      tone="error"
      centred={centred}
      style={style}
      testID={testID}
    >
      {text}
    </LiveText>
  );
}
