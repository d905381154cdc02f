import { useTranslation } from 'react-i18next';
import { BareScreen } from '@/shell/BareScreen';

export default function AgentsRoute() {
  const { t } = useTranslation();
  return <BareScreen title={t('agents_title')} icon="cube-outline" />;
}
