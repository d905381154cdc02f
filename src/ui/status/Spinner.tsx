import { useTranslation } from 'react-i18next';
import { ActivityIndicator, type ActivityIndicatorProps } from 'react-native';
import { useTheme } from '@/ui/theme/theme';
import { markColor, type Tone } from '@/ui/theme/tones';

/** Screen readers say "Loading". Set `aria-hidden` inside a control that is itself announced as busy. */
export function Spinner({ tone = 'brand', ...rest }: ActivityIndicatorProps & { tone?: Tone }) {
  const { t } = useTranslation();
  const color = markColor(useTheme().colors, tone);
  const { 'aria-label': label = t('loading'), 'aria-hidden': hidden = false } = rest;
  // On a phone, `ActivityIndicator` ignores `aria-label` and `aria-hidden`, so the older properties are
  // needed too.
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
