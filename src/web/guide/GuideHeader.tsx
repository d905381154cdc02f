/*
 * Draws the bar at the top of the guide, with the site's name on the left and the language and
 * download buttons on the right. It has no state: presses on the menu and download buttons go to
 * the parent through callbacks, and the window width decides which parts fit.
 */
import { useTranslation } from 'react-i18next';
import { useWindowDimensions, View } from 'react-native';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Button } from '@/ui/input/Button';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { LanguageButton } from '@/web/frame/LanguageButton';
import { SiteName } from '@/web/frame/SiteName';

interface Props {
  /** Not set while the navigation is visible. */
  onOpenMenu?(): void;
  onDownload(): void;
}

export function GuideHeader({ onOpenMenu, onDownload }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { width } = useWindowDimensions();
  // The bar gives up space in two steps: below 600 the page title goes and the gaps shrink, below
  // 360 the logo goes too. The menu button follows `onOpenMenu` instead, which `DocsPage` leaves
  // unset from 900 on. So at 700 both the menu button and the page title are visible.
  const isWide = width >= 600;
  // The empty view before the language button takes all spare width and so pushes the last two
  // buttons to the right edge.
  return (
    <View role="banner" style={styles.bar}>
      <View style={[styles.row, !isWide && styles.tight]}>
        {onOpenMenu && (
          <HeaderIconButton
            icon="menu"
            label={t('docs_page_title')}
            onPress={onOpenMenu}
            testID="docs-menu"
          />
        )}
        <SiteName hidesLogo={width < 360} />
        {isWide && (
          <Text step="secondary" tone="secondary" numberOfLines={1}>
            {`/  ${t('docs_page_title')}`}
          </Text>
        )}
        <View style={styles.gap} />
        <LanguageButton />
        <Button
          pill
          label={t('dl_download')}
          onPress={onDownload}
          style={styles.download}
          testID="docs-download"
        />
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    height: 56,
    borderBottomWidth: 1,
    borderBottomColor: colors.avatarGroupBg,
    backgroundColor: colors.bg,
  },
  row: {
    width: '100%',
    maxWidth: 1280,
    height: '100%',
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 16,
  },
  tight: { gap: 5, paddingHorizontal: 10 },
  gap: { flex: 1 },
  download: { minHeight: 40, paddingHorizontal: 14 },
}));
