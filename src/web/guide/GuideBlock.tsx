/*
 * Turns one block of the guide's data into what is drawn. `kind` selects the branch and with it
 * the fields that the block has. Plain texts, tips and the download button are drawn here, while
 * lists, pictures, code and the contact have their own components. A new kind needs a branch here,
 * because a block that matches none draws nothing.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { pageTypography } from '@/web/frame/pageTypography';
import type { Block } from '@/web/guide/articles';
import { CodeBlock } from '@/web/guide/CodeBlock';
import { PictureRow, WidePicture } from '@/web/guide/GuidePictures';
import {
  Cards,
  type GuideActions,
  InstallMethods,
  List,
  Overview,
  Steps,
  Terms,
} from '@/web/guide/lists';
import { SupportContact } from '@/web/guide/SupportContact';

/**
 * The `text` of a block is a translation key, looked up while drawing, so the tables of the guide
 * don't depend on the language.
 */
export function GuideBlock({ block, onOpen, onDownload }: GuideActions & { block: Block }) {
  const { t } = useTranslation();
  const styles = useStyles();
  switch (block.kind) {
    case 'text':
      return (
        <Text tone="secondary" style={pageTypography.body}>
          {t(block.text)}
        </Text>
      );
    // The kind is also the name of the style in `pageTypography`, so renaming one means renaming
    // the other. A heading gets level 3 and size 20, a subheading level 4 and size 16, both below
    // the level 2 of the section's title.
    case 'heading':
    case 'subheading':
      return (
        <Text
          role="heading"
          aria-level={block.kind === 'heading' ? 3 : 4}
          style={[pageTypography[block.kind], styles.heading]}
        >
          {t(block.text)}
        </Text>
      );
    // Looks like a small title but has no heading role, so screen readers don't list it among the
    // headings.
    case 'eyebrow':
      return (
        <Text tone="muted" style={[pageTypography.eyebrow, styles.heading]}>
          {t(block.text)}
        </Text>
      );
    case 'tip':
      return (
        <View role="note" style={styles.tip}>
          <Icon name="bulb-outline" size={20} tone="brand" />
          <Text style={[pageTypography.small, styles.tipText]}>{t(block.text)}</Text>
        </View>
      );
    case 'steps':
      return <Steps rows={block.rows} />;
    case 'cards':
      return <Cards rows={block.rows} />;
    case 'overview':
      return <Overview rows={block.rows} onOpen={onOpen} />;
    case 'methods':
      return <InstallMethods onOpen={onOpen} onDownload={onDownload} />;
    case 'terms':
      return <Terms terms={block.terms} />;
    case 'list':
      return <List items={block.items} />;
    // The code is passed on as it is, not through `t`, and reads the same in each language.
    case 'code':
      return <CodeBlock code={block.code} testID={block.testID} />;
    case 'download':
      return (
        <Button
          pill
          icon="download-outline"
          label={t('docs_download_desktop')}
          onPress={onDownload}
          style={styles.download}
        />
      );
    case 'wide-picture':
      return <WidePicture picture={block.picture} alt={block.alt} />;
    case 'phone-picture':
      return <PictureRow block={block} />;
    case 'support':
      return <SupportContact />;
  }
}

/**
 * The margin adds to the gap between the blocks of a section: 16 + 12 = 28 above a heading but
 * only 16 below it, which ties the heading to the text that follows.
 */
const useStyles = themedStyles((colors) => ({
  heading: { marginTop: 12 },
  tip: {
    flexDirection: 'row',
    gap: 12,
    padding: 16,
    borderRadius: 14,
    backgroundColor: colors.brandLight,
  },
  tipText: { flex: 1 },
  download: { alignSelf: 'flex-start' },
}));
