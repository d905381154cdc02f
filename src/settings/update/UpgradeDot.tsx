import { useTranslation } from 'react-i18next';
import type { StyleProp, ViewStyle } from 'react-native';
import { StatusDot } from '@/ui/status/StatusDot';

export function UpgradeDot(props: { style?: StyleProp<ViewStyle>; testID?: string }) {
  const { t } = useTranslation();
  return <StatusDot size={7} label={t('app_update_available')} {...props} />;
}
