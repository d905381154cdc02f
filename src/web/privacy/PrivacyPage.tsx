/*
 * Shows the privacy policy in the page's language within the public site's frame. The policy's own
 * text comes from `privacyPolicy`, already in the right language, so only the title and the status
 * line go through `t`. The page picks the language's sections and hands them to `Policy`, which
 * passes nested lists on to `Bullets`.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { PublicPage } from '@/web/frame/PublicPage';
import { SiteHeader } from '@/web/frame/SiteHeader';
import { webLanguage } from '@/web/frame/webTexts';
import { privacyPolicy } from '@/web/privacy/privacyPolicy';

export function PrivacyPage() {
  const { t } = useTranslation();
  // An empty list is valid: the page then shows its title with the `privacy_unpublished` line
  // instead of `privacy_updated`, and no sections.
  const sections = privacyPolicy[webLanguage()];
  return (
    <PublicPage title={t('privacy_title')} testID="privacy-page">
      <SiteHeader />
      <Policy sections={sections} />
    </PublicPage>
  );
}

/**
 * The type is taken from the `zh` entry, so the sections of the other languages must fit it too. A
 * body mixes paragraphs, which are strings, with bullet lists, which are arrays of strings, and
 * `typeof` tells them apart. Titles serve as React keys and must differ within a policy; the parts
 * of a body use their index, which is enough for text that isn't reordered.
 */
function Policy({ sections }: { sections: (typeof privacyPolicy)['zh'] }) {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View role="main" style={styles.content}>
      <Text role="heading" aria-level={1} style={styles.title}>
        {t('privacy_title')}
      </Text>
      <Text step="metadata" tone="muted">
        {t(sections.length > 0 ? 'privacy_updated' : 'privacy_unpublished')}
      </Text>
      <View style={styles.sections}>
        {sections.map(({ title, body }) => (
          <View key={title} style={styles.section}>
            <Text role="heading" aria-level={2} style={styles.heading}>
              {title}
            </Text>
            {body.map((part, index) =>
              typeof part === 'string' ? (
                <Text key={index} style={styles.text}>
                  {part}
                </Text>
              ) : (
                <Bullets key={index} items={part} />
              ),
            )}
          </View>
        ))}
      </View>
    </View>
  );
}

/**
 * Each item's text is also its key, so a list must not repeat an item.
 */
function Bullets({ items }: { items: string[] }) {
  const styles = useStyles();
  return (
    <View role="list">
      {items.map((item) => (
        <View key={item} role="listitem" style={styles.item}>
          <Text aria-hidden tone="tertiary" style={styles.text}>
            •
          </Text>
          <Text style={[styles.text, styles.itemText]}>{item}</Text>
        </View>
      ))}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  content: {
    width: '100%',
    maxWidth: 760,
    alignSelf: 'center',
    gap: 8,
    paddingHorizontal: 20,
    paddingTop: 64,
    paddingBottom: 96,
  },
  title: { fontSize: 32, lineHeight: 42, fontWeight: '800' },
  sections: { gap: 32, marginTop: 32 },
  section: { gap: 10 },
  heading: { fontSize: 18, lineHeight: 26, fontWeight: '700' },
  text: { fontSize: 15, lineHeight: 26, color: colors.textSecondary },
  item: { flexDirection: 'row', gap: 10 },
  itemText: { flex: 1 },
}));
