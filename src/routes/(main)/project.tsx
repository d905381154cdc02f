import { useTranslation } from 'react-i18next';
import { BareScreen } from '@/shell/BareScreen';

export default function ProjectRoute() {
  const { t } = useTranslation();
  return <BareScreen title={t('workspace_agents')} icon="folder-outline" fallback="/(main)" />;
}
