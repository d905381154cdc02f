import { useTranslation } from 'react-i18next';
import { BareScreen } from '@/shell/BareScreen';

export default function RoomWorkspaceRoute() {
  const { t } = useTranslation();
  return (
    <BareScreen
      title={t('workspace_spaces')}
      icon="chatbubbles-outline"
      fallback="/(main)/spaces"
    />
  );
}
