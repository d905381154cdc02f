import '@/web/guide/guideTexts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { getFragment, goToFragment, topOf, watchFragment } from '@/platform/browserPage';
import { MobileAppDownloadDialog } from '@/web/downloads/MobileAppDownloadDialog';
import { PublicPage } from '@/web/frame/PublicPage';
import type { DocKey } from '@/web/guide/docsTables';
import { GuideArticle } from '@/web/guide/GuideArticle';
import { GuideDrawer } from '@/web/guide/GuideDrawer';
import { GuideHeader } from '@/web/guide/GuideHeader';
import { GuideNavigation } from '@/web/guide/GuideNavigation';
import { sectionAt, sectionOfFragment } from '@/web/guide/sections';

/** From this width on, the navigation is shown beside the text. */
const WIDE = 900;
/** The distance from the top of the window at which a section counts as being read. */
const READING_LINE = 160;

/** The user guide: one long text, so that the browser's own search finds everything. */
export function DocsPage() {
  const { t } = useTranslation();
  const isWide = useWindowDimensions().width >= WIDE;
  const [current, setCurrent] = useState<DocKey>('desktop-install');
  const [isMenuOpen, setMenuOpen] = useState(false);
  const [isDownloadOpen, setDownloadOpen] = useState(false);
  /**
   * The scroll position after a jump to a section, or "next scroll" until the browser has reported the
   * position. As long as the position stays the same, the navigation highlights that section. Short sections
   * at the end need this, because they can't be scrolled up to the reading line.
   */
  const jumpedTo = useRef<number | 'next scroll' | null>(null);

  const open = useCallback((key: DocKey) => {
    setMenuOpen(false);
    setCurrent(key);
    jumpedTo.current = 'next scroll';
    goToFragment(key);
  }, []);
  const openDownloads = useCallback(() => setDownloadOpen(true), []);

  useEffect(() => {
    const openNamed = () => {
      const key = sectionOfFragment(getFragment());
      if (key) open(key);
    };
    openNamed();
    return watchFragment(openNamed);
  }, [open]);

  function highlightSection(position: number) {
    if (jumpedTo.current === 'next scroll') jumpedTo.current = position;
    if (jumpedTo.current === position) return;
    jumpedTo.current = null;
    setCurrent(sectionAt(READING_LINE, topOf));
  }

  const navigation = <GuideNavigation current={current} onOpen={open} />;
  return (
    <PublicPage
      title={t('docs_page_title')}
      header={
        <GuideHeader
          onOpenMenu={isWide ? undefined : () => setMenuOpen(true)}
          onDownload={openDownloads}
        />
      }
      onScroll={highlightSection}
      testID="docs-page"
    >
      <View style={styles.row}>
        {isWide && <View style={[styles.side, staysInSight]}>{navigation}</View>}
        <GuideArticle onOpen={open} onDownload={openDownloads} />
      </View>
      {isMenuOpen && !isWide && (
        <GuideDrawer onClose={() => setMenuOpen(false)}>{navigation}</GuideDrawer>
      )}
      <MobileAppDownloadDialog visible={isDownloadOpen} onClose={() => setDownloadOpen(false)} />
    </PublicPage>
  );
}

/**
 * Stays in place while the text scrolls, and is at most as high as the window without the header.
 */
const staysInSight = {
  position: 'sticky',
  overflowY: 'auto',
  maxHeight: 'calc(100vh - 104px)',
} as object as ViewStyle;

const styles = StyleSheet.create({
  row: {
    width: '100%',
    maxWidth: 1280,
    alignSelf: 'center',
    flexDirection: 'row',
    gap: 48,
    paddingHorizontal: 20,
    paddingVertical: 40,
  },
  side: { width: 250, top: 24, alignSelf: 'flex-start' },
});
