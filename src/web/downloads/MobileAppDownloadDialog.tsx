import { useTranslation } from 'react-i18next';
import { fetchAppDownloads, getPreferredDownloadOrder } from '@/machines/install/appDownloads';
import { createDownloadManifest } from '@/machines/install/downloadManifest';
import { getUserAgent } from '@/platform/browserPage';
import { openUrl } from '@/platform/openUrl';
import { getServerUrl } from '@/service/http/serverAddress';
import { Button } from '@/ui/input/Button';
import { useModel } from '@/ui/useModel';
import { WebDialog } from '@/web/frame/WebDialog';
import { MobileAppDownloadCard } from './MobileAppDownloadCard';

interface Props {
  visible: boolean;
  onClose(): void;
}

/** The downloads for all platforms. The visitor's own platform comes first. */
export function MobileAppDownloadDialog({ visible, onClose }: Props) {
  return visible ? <Downloads onClose={onClose} /> : null;
}

function Downloads({ onClose }: Pick<Props, 'onClose'>) {
  const { t } = useTranslation();
  const [{ manifest, failed }] = useModel(() => createDownloadManifest(fetchAppDownloads), []);
  return (
    <WebDialog title={t('scoped_room_download_app')} onClose={onClose} testID="app-downloads">
      {getPreferredDownloadOrder(getUserAgent()).map((platform) => (
        <MobileAppDownloadCard
          key={platform}
          platform={platform}
          downloads={manifest}
          unavailable={failed}
        />
      ))}
      <Button
        pill
        tone="plain"
        label={t('download_official_site')}
        onPress={() => void openUrl(getServerUrl())}
      />
    </WebDialog>
  );
}
