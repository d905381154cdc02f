import { useTranslation } from 'react-i18next';
import { ActivityIndicator, type ActivityIndicatorProps } from 'react-native';
import { useTheme } from './theme';
import { markColor, type Tone } from './tones';

/** Reads "Loading". Inside a control that says itself that it is busy, give it `aria-hidden`. */
export function Spinner({ tone = 'brand', ...rest }: ActivityIndicatorProps & { tone?: Tone }) {
  const { t } = useTranslation();
  const color = markColor(useTheme().colors, tone);
  return <ActivityIndicator role="progressbar" aria-label={t('loading')} color={color} {...rest} />;
}
