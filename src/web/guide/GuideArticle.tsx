/*
 * Builds the guide from tables: a hero, then each group of `DOC_SECTIONS` with its title, an
 * optional introduction and its sections, whose blocks come from `ARTICLES` under the section's
 * key. `GuideBlock` draws the blocks, and the callbacks received here are passed on to it
 * unchanged. The key of a section is also its HTML id, which the links of the navigation and the
 * jumps of the page refer to, so it must be unique across all groups.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { useWindowDimensions, View, type ViewStyle } from 'react-native';
import { siteAddress } from '@/service/http/serverAddress';
import { Button } from '@/ui/input/Button';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { pageTypography } from '@/web/frame/pageTypography';
import { WebLink } from '@/web/frame/WebLink';
import { ARTICLES, GROUP_INTRODUCTIONS } from '@/web/guide/articles';
import { DOC_SECTIONS } from '@/web/guide/docsTables';
import { GuideBlock } from '@/web/guide/GuideBlock';
import { WidePicture } from '@/web/guide/GuidePictures';
import type { GuideActions } from '@/web/guide/lists';

/**
 * The whole text of the guide. Memoised, so that it is not redrawn when the navigation highlights
 * another section.
 */
export const GuideArticle = memo(function GuideArticle(actions: GuideActions) {
  // The memo works only while the parent passes the same functions each time. `DocsPage` wraps
  // them in `useCallback` for this; a function written inline there would redraw the whole text at
  // each change of the highlighted section.
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View role="main" style={styles.article}>
      <Hero {...actions} />
      {DOC_SECTIONS.map((group) => {
        // An introduction is a single block, while a section has a list of them. A group without
        // one shows its sections right after the title.
        const introduction = GROUP_INTRODUCTIONS[group.key];
        // The heading levels build on each other: 1 in the hero, 2 for a section, 3 and 4 inside
        // its blocks. The title of a group has no heading role and so stays out of that order.
        return (
          <View key={group.key} style={styles.group}>
            <Text tone="brand" style={styles.groupTitle}>
              {t(group.titleKey)}
            </Text>
            {introduction && <GuideBlock block={introduction} {...actions} />}
            {group.items.map(({ key, titleKey }) => (
              <View key={key} id={key} role="region" style={[styles.section, belowHeader]}>
                <Text role="heading" aria-level={2} style={styles.title}>
                  {t(titleKey)}
                </Text>
                {ARTICLES[key].map((block, index) => (
                  <GuideBlock key={index} block={block} {...actions} />
                ))}
              </View>
            ))}
          </View>
        );
      })}
      <WebLink href={siteAddress('/')} style={styles.back}>
        <Text step="compactAction" tone="brand">{`←  ${t('docs_back_home')}`}</Text>
      </WebLink>
    </View>
  );
});

/**
 * The window width is read here and not in `GuideArticle`, so that resizing the window doesn't by
 * itself redraw the article around the hero.
 */
function Hero({ onOpen, onDownload }: GuideActions) {
  const { t } = useTranslation();
  const styles = useStyles();
  // At a width of 599 the title has size 32, at 600 it has size 42.
  const isNarrow = useWindowDimensions().width < 600;
  return (
    <View style={styles.hero}>
      <Text step="metadata" tone="brand" style={styles.badge}>
        {t('docs_overview_badge')}
      </Text>
      <Text
        role="heading"
        aria-level={1}
        style={isNarrow ? pageTypography.compactDisplay : pageTypography.display}
      >
        {t('docs_overview_title')}
      </Text>
      <Text tone="secondary" style={pageTypography.lead}>
        {t('docs_overview_intro')}
      </Text>
      <View style={styles.actions}>
        <Button
          label={t('docs_download_desktop')}
          onPress={onDownload}
          style={styles.action}
          testID="docs-get-desktop"
        />
        <Button
          tone="secondary"
          label={t('docs_cli_install_title')}
          onPress={() => onOpen('cli-install')}
          style={styles.action}
        />
      </View>
      <WidePicture picture="desktop" alt="docs_chat_image_alt" />
    </View>
  );
}

/** The distance between the header and a section after a jump. */
const belowHeader = { scrollMarginTop: 8 } as ViewStyle;

/**
 * The article takes the width that the navigation leaves, up to 820. In the page's row of 1280,
 * the padding takes 40, the navigation 250 and the gap 48, which leaves 942, so the limit applies.
 * `minWidth: 0` lets the column get narrower than its widest content, such as a long line of code.
 */
const useStyles = themedStyles((colors) => ({
  article: { flex: 1, minWidth: 0, maxWidth: 820, gap: 72 },
  hero: { gap: 18 },
  badge: {
    alignSelf: 'flex-start',
    fontWeight: '600',
    paddingHorizontal: 12,
    paddingVertical: 5,
    borderRadius: 14,
    overflow: 'hidden',
    backgroundColor: colors.brandLight,
  },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 12, marginBottom: 10 },
  action: { maxWidth: '100%' },
  group: { gap: 24 },
  groupTitle: pageTypography.eyebrow,
  section: { gap: 16, paddingTop: 24, paddingBottom: 16 },
  title: pageTypography.title,
  back: { alignSelf: 'flex-start', minHeight: 44, justifyContent: 'center' },
}));
