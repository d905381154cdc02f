/*
 * Lists the sections of the guide by group, from the same table as `GuideArticle`, so both have
 * the same order. It holds no state: the parent says which section is current, and a click reports
 * a key through `onOpen`, after which the parent moves the highlight and scrolls.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { WebLink } from '@/web/frame/WebLink';
import { DOC_SECTIONS, type DocKey } from '@/web/guide/docsTables';

interface Props {
  current: DocKey;
  onOpen(key: DocKey): void;
}

export function GuideNavigation({ current, onOpen }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  // The fragment in `href` serves for copying the address and for opening it in a new tab, and it
  // matches the id of the section in the article. A plain click runs `onFollow` instead, which
  // lets the page close the drawer and remember the jump. Just the current entry has
  // `aria-current`, so screen readers learn what the colour shows.
  return (
    <View role="navigation" aria-label={t('docs_page_title')} style={styles.groups}>
      {DOC_SECTIONS.map((group) => (
        <View key={group.key}>
          <Text step="compactAction" style={styles.title}>
            {t(group.titleKey)}
          </Text>
          {group.items.map(({ key, titleKey }) => (
            <WebLink
              key={key}
              href={`#${key}`}
              onFollow={() => onOpen(key)}
              aria-current={key === current ? 'location' : undefined}
              style={[styles.item, key === current && styles.current]}
              testID={`docs-nav-${key}`}
            >
              <Text step="secondary" tone={key === current ? 'brand' : 'secondary'}>
                {t(titleKey)}
              </Text>
            </WebLink>
          ))}
        </View>
      ))}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  groups: { gap: 20 },
  title: { paddingHorizontal: 12, paddingBottom: 6 },
  item: {
    minHeight: 40,
    justifyContent: 'center',
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 10,
  },
  current: { backgroundColor: colors.brandLight },
}));
