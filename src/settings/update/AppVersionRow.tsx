import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { getMobileAppDownloadUrl } from '@/machines/install/appDownloads';
import { openUrl } from '@/platform/openUrl';
import { os } from '@/platform/os';
import { Row } from '@/ui/list/Row';
import { tell } from '@/ui/status/tell';
import { Text } from '@/ui/Text';
import { UpgradeDot } from './UpgradeDot';
import type { useAppUpdateState } from './useAppUpdateState';
import { VersionActionButton } from './VersionActionButton';

interface Props {
  update: ReturnType<typeof useAppUpdateState>;
  showDot: boolean;
}

const openDownloadPage = () =>
  openUrl(getMobileAppDownloadUrl(os)).catch(() => tell('app_update_open_failed'));

/** The app's version, and unfolded what can be done about it. */
export function AppVersionRow({ update, showDot }: Props) {
  const { t } = useTranslation();
  const [expanded, setExpanded] = useState(false);
  const { status } = update;

  function toggle() {
    setExpanded(!expanded);
    if (!expanded && status === 'idle') void update.check();
  }

  return (
    <>
      <Row
        icon="arrow-down-circle-outline"
        title={t('app_version')}
        mark={showDot && <UpgradeDot testID="version-dot" />}
        value={update.rowValueLabel}
        valueWraps
        valueTone={update.hasUpdateBadge ? 'warning' : 'secondary'}
        expanded={expanded}
        onPress={toggle}
        testID="settings-version"
      />
      {expanded && (
        <View style={styles.details}>
          <Text step="metadata" tone="secondary">
            {update.message}
          </Text>
          <View style={styles.actions}>
            <VersionActionButton
              label={t(status === 'checking' ? 'app_update_checking' : 'app_update_check')}
              disabled={status === 'checking' || status === 'downloading'}
              onPress={update.check}
              testID="update-check"
            />
            {update.offersInstaller && (
              <VersionActionButton
                primary
                label={t(os === 'ios' ? 'app_update_open_store' : 'app_update_download_android')}
                onPress={openDownloadPage}
                testID="update-download"
              />
            )}
            {status === 'downloaded' && (
              <VersionActionButton
                primary
                label={t('app_update_restart')}
                onPress={update.restart}
              />
            )}
          </View>
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  details: { gap: 12, paddingLeft: 48, paddingRight: 16, paddingBottom: 16 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
