import { useTranslation } from 'react-i18next';
import { BareScreen } from '@/shell/BareScreen';

export default function SpacesRoute() {
  const { t } = useTranslation();
  return <BareScreen title={t('workspace_spaces')} icon="chatbubbles-outline" />;
}
