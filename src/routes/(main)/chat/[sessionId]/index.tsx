import { useTranslation } from 'react-i18next';
import { BareScreen } from '@/shell/BareScreen';

export default function ChatRoute() {
  const { t } = useTranslation();
  return <BareScreen title={t('chat')} icon="chatbubble-outline" fallback="/(main)" />;
}
