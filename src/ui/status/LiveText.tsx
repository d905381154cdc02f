import { Text, type TextProps } from '@/ui/Text';
import { useLiveText } from './useLiveText';

interface Props extends TextProps {
  children: string;
  /** Whether the text is a list that is not complete yet. An iPhone doesn't read out each step. */
  isGrowing?: boolean;
}

/** A text that a screen reader reads out when it appears or changes. */
export function LiveText({ isGrowing, ...props }: Props) {
  useLiveText(props.children, isGrowing);
  return <Text accessibilityLiveRegion="polite" {...props} />;
}
