import type { StyleProp, TextStyle } from 'react-native';
import { LiveText } from './LiveText';

interface Props {
  /** While there is no text, nothing is shown. */
  text: string | false | null | undefined;
  /** Whether the text is a list that is not complete yet. */
  isGrowing?: boolean;
  centred?: boolean;
  style?: StyleProp<TextStyle>;
  testID?: string;
}

/** Says what went wrong, to screen readers too. */
export function ErrorLine({ text, isGrowing, centred, style, testID }: Props) {
  if (!text) return null;
  return (
    <LiveText
      role="alert"
      step="secondary"
      tone="error"
      isGrowing={isGrowing}
      centred={centred}
      style={style}
      testID={testID}
    >
      {text}
    </LiveText>
  );
}
