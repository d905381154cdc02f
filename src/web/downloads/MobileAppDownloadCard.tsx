import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { AppDownloadManifest, AppPlatform } from '@/machines/install/appDownloads';
import { describeDownload } from '@/machines/install/describeDownload';
import type { Fact } from '@/model/text/joinFacts';
import { openUrl } from '@/platform/openUrl';
import { publicAddress } from '@/service/http/serverAddress';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Button } from '@/ui/input/Button';
import { useCopyFeedback } from '@/ui/input/useCopyFeedback';
import { Card } from '@/ui/list/Card';
import { QrCode } from '@/ui/picture/QrCode';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { FactLine } from '@/ui/text/FactLine';
import { mobileAppDownloadUrl } from './phoneAppDownload';

interface Props {
  platform: AppPlatform;
  /** Null while loading. */
  downloads: AppDownloadManifest | null;
  /** True if loading has failed. */
  unavailable?: boolean;
}

const NAMES = { ios: 'iOS', android: 'Android', macos: 'macOS', windows: 'Windows' };

/** The app for one platform, with its newest version and a link. */
export function MobileAppDownloadCard({ platform, downloads, unavailable = false }: Props) {
  const { t } = useTranslation();
  const entry = platform === 'ios' ? undefined : downloads?.[platform];
  const isDesktop = platform === 'macos' || platform === 'windows';
  // If there is no published app for a computer's system, the card links to the site's downloads instead.
  const isDirect = !isDesktop || !!entry;
  const url = isDirect ? mobileAppDownloadUrl(platform) : publicAddress('/#downloads');
  const [copied, copy] = useCopyFeedback(url);

  function details(): Fact[] {
    if (entry) return describeDownload(entry, t);
    if (!isDesktop) return [];
    if (unavailable) return [t('setup_download_failed')];
    return [t(downloads ? 'setup_download_not_published' : 'loading')];
  }

  return (
    <Card testID={`download-${platform}`}>
      <Text role="heading" step="sectionTitle">
        {NAMES[platform]}
      </Text>
      <FactLine step="secondary" tone="secondary" facts={details()} />
      <QrCode text={url} size={156} margin={2} label={url} />
      <View style={styles.address}>
        <Text selectable step="metadata" tone="secondary" numberOfLines={2} style={styles.url}>
          {url}
        </Text>
        <HeaderIconButton
          icon={copied === 'copied' ? 'checkmark' : 'copy-outline'}
          iconSize={20}
          label={t(copied === 'copied' ? 'link_copied' : 'scoped_room_copy_address')}
          onPress={copy}
        />
      </View>
      <Button
        pill
        tone="secondary"
        label={t(isDirect ? 'scoped_room_direct_download' : 'download_official_site')}
        onPress={() => void openUrl(url)}
      />
      <ErrorLine centred text={copied === 'failed' ? t('scoped_room_copy_failed') : null} />
    </Card>
  );
}

const styles = StyleSheet.create({
  address: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  url: { flex: 1, minWidth: 0 },
});
