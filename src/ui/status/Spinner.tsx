import { useTranslation } from 'react-i18next';
import { ActivityIndicator, type ActivityIndicatorProps } from 'react-native';
import { useTheme } from '@/ui/theme/theme';
import { markColor, type Tone } from '@/ui/theme/tones';

/** Reads "Loading". Inside a control that says itself that it is busy, give it `aria-hidden`. */
export function Spinner({ tone = 'brand', ...rest }: ActivityIndicatorProps & { tone?: Tone }) {
  const { t } = useTranslation();
  const color = markColor(useTheme().colors, tone);
  const { 'aria-label': label = t('loading'), 'aria-hidden': hidden = false } = rest;
  // A phone's indicator reads neither `aria-label` nor `aria-hidden`.
  return (
    <ActivityIndicator
      role="progressbar"
      accessible={!hidden}
      accessibilityLabel={label}
      importantForAccessibility={hidden ? 'no-hide-descendants' : 'auto'}
      accessibilityElementsHidden={hidden}
      color={color}
      {...rest}
    />
  );
}
