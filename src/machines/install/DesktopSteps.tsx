/*
 * Guides the user through installing the desktop app and shows what is known about each installer.
 * The manifest is loaded by a model created with the component, and each system's line is derived
 * from it: loading, failed, not published, or the facts of its entry. After a failure, both the
 * retry row and the reload hook call the same `load`.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { type AppDownloadEntry, fetchAppDownloads } from '@/machines/install/appDownloads';
import { createDownloadManifest } from '@/machines/install/downloadManifest';
import { SetupCopy } from '@/machines/setup/SetupCopy';
import { SetupRow } from '@/machines/setup/SetupRow';
import { SetupText } from '@/machines/setup/SetupText';
import type { Fact } from '@/model/text/joinFacts';
import { publicAddress } from '@/service/http/serverAddress';
import { Card } from '@/ui/list/Card';
import { useReloadOnline } from '@/ui/status/useReloadOnline';
import { Text } from '@/ui/Text';
import { FactLine } from '@/ui/text/FactLine';
import { useModel } from '@/ui/useModel';
import { describeDownload } from './describeDownload';

/**
 * The first item is the key in the manifest, the second the name shown. The names are not
 * translated.
 */
const SYSTEMS = [
  ['macos', 'macOS'],
  ['windows', 'Windows'],
] as const;

/** How to install the desktop app, with a link for each system. */
export function DesktopSteps() {
  const { t } = useTranslation();
  // The empty dependency list keeps one model for the component's lifetime.
  const [{ manifest, failed }, { load }] = useModel(
    () => createDownloadManifest(fetchAppDownloads),
    [],
  );
  // Passes a function only after a failure, so a manifest that has loaded is not requested again.
  useReloadOnline(failed ? load : undefined);

  function describe(entry: AppDownloadEntry | undefined): Fact[] {
    // Without a manifest nothing can be said about a single system, so both lines show the same
    // text. "Not published" is reserved for a manifest that arrived without that system.
    if (!manifest) return [t(failed ? 'setup_download_failed' : 'loading')];
    return entry ? describeDownload(entry, t) : [t('setup_download_not_published')];
  }

  return (
    <>
      <SetupText>{t('setup_desktop_instructions')}</SetupText>
      <SetupCopy value={publicAddress('/#downloads')} label={t('setup_copy_computer_address')} />
      <Card>
        {SYSTEMS.map(([platform, name]) => (
          <View key={platform}>
            <FactLine
              selectable
              step="secondary"
              tone="secondary"
              facts={[
                <Text key={platform} step="secondary" style={styles.name}>
                  {name}
                </Text>,
                ...describe(manifest?.[platform]),
              ]}
            />
            {!!manifest?.[platform]?.notes && (
              <Text selectable step="secondary" tone="secondary">
                {manifest[platform].notes}
              </Text>
            )}
          </View>
        ))}
      </Card>
      {failed && <SetupRow title={t('retry')} icon="refresh" onPress={load} />}
      <SetupText>{t('setup_desktop_sign_in')}</SetupText>
      <SetupText>{t('setup_desktop_trouble')}</SetupText>
    </>
  );
}

const styles = StyleSheet.create({ name: { fontWeight: '600' } });
