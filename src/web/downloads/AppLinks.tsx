import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { getServerUrl } from '@/service/http/serverAddress';
import { TextLink } from '@/ui/text/TextLink';
import { secondarySurface } from '@/ui/theme/secondarySurface';
import { themedStyles } from '@/ui/theme/themedStyles';
import { typography } from '@/ui/theme/typography';
import { mobileAppDownloadUrl } from './phoneAppDownload';

/** Links to download the app. */
export function AppLinks() {
  const { t } = useTranslation();
  const styles = useStyles();
  const links = [
    [t('room_access_download_ios'), mobileAppDownloadUrl('ios')],
    [t('room_access_download_android'), mobileAppDownloadUrl('android')],
    [t('room_access_official_site'), getServerUrl()],
  ] as const;
  return (
    <View style={styles.row} testID="app-links">
      {links.map(([label, url]) => (
        <TextLink key={label} url={url} label={label} style={styles.link} />
      ))}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 8 },
  link: {
    ...typography.secondary,
    minWidth: 88,
    fontWeight: '600',
    textAlign: 'center',
    paddingHorizontal: 14,
    paddingVertical: 12,
    borderRadius: 22,
    color: colors.text,
    ...secondarySurface(colors),
  },
}));
