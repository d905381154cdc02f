import { Text, type TextProps } from '@/ui/Text';
import { useLiveText } from './useLiveText';

/** A text that a screen reader reads out when it appears or changes. */
export function LiveText(props: TextProps & { children: string }) {
  useLiveText(props.children);
  return <Text accessibilityLiveRegion="polite" {...props} />;
}
