/*
 * Draws the guide's picture blocks: a wide screenshot on its own, or a phone's screenshot beside a
 * heading and a paragraph. Both look up their image in `pictures`, first by name and then by the
 * page's language, so each language has its own screenshot. The row also turns into a column in a
 * narrow window, and its one or two images share a single spoken description, which sits on the
 * view around them.
 */
import { useTranslation } from 'react-i18next';
import { Image, useWindowDimensions, View } from 'react-native';
import type { PlainMessageKey } from '@/i18n/keys';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { pageTypography } from '@/web/frame/pageTypography';
import { webLanguage } from '@/web/frame/webTexts';
import type { Block } from '@/web/guide/articles';
import { type PictureName, pictures } from '@/web/guide/pictures';

interface Props {
  picture: PictureName;
  alt: PlainMessageKey;
}

export function WidePicture({ picture, alt }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <Image
      source={pictures[picture][webLanguage()]}
      accessibilityLabel={t(alt)}
      style={styles.wide}
    />
  );
}

/**
 * Picks the one member of the union with this `kind`, which brings its `title`, `text` and `alt`
 * along. If the kind were renamed only in `Block`, this would become `never`.
 */
type PhonePicture = Extract<Block, { kind: 'phone-picture' }>;

/** A text beside a phone's screen, which may partly cover a computer's screen. */
export function PictureRow({ block }: { block: PhonePicture }) {
  const { t } = useTranslation();
  const styles = useStyles();
  // A width of 699 stacks the parts, 700 keeps them side by side. When stacked, `mirrored` has no
  // effect and the text comes first.
  const isNarrow = useWindowDimensions().width < 700;
  const language = webLanguage();
  return (
    <View style={[styles.row, isNarrow ? styles.stacked : block.mirrored && styles.mirrored]}>
      <View style={[styles.words, isNarrow && styles.stackedWords]}>
        <Text role="heading" aria-level={3} style={pageTypography.heading}>
          {t(block.title)}
        </Text>
        <Text tone="secondary" style={pageTypography.body}>
          {t(block.text)}
        </Text>
      </View>
      <View
        role="img"
        aria-label={t(block.alt)}
        style={[styles.stage, isNarrow && styles.stackedStage]}
      >
        {block.behind && (
          <Image
            source={pictures[block.behind][language]}
            style={[styles.behind, isNarrow ? styles.above : styles.beside]}
          />
        )}
        <Image source={pictures[block.picture][language]} style={styles.phone} />
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => {
  const frame = {
    borderWidth: 1,
    borderColor: colors.avatarGroupBg,
    boxShadow: '0px 12px 36px rgba(17, 17, 17, 0.10)',
  };
  // Negative margins make the overlap. Side by side, 320 for the computer's screen, less 180, plus
  // 220 for the phone gives 360 in total; stacked, the phone covers the lowest 50. `stackedWords`
  // undoes `flex: 1`, which in a column would size the height instead of the width.
  return {
    wide: { ...frame, width: '100%', height: 'auto', aspectRatio: 1.6, borderRadius: 16 },
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 32,
      padding: 28,
      borderRadius: 24,
      backgroundColor: colors.surface,
    },
    mirrored: { flexDirection: 'row-reverse' },
    stacked: { flexDirection: 'column', padding: 20 },
    words: { flex: 1, gap: 10 },
    stackedWords: { flexGrow: 0, flexBasis: 'auto', alignSelf: 'stretch' },
    stage: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center' },
    phone: { ...frame, width: 220, height: 420, borderRadius: 28 },
    stackedStage: { width: '100%', flexDirection: 'column' },
    behind: {
      ...frame,
      width: 320,
      maxWidth: '100%',
      height: 'auto',
      aspectRatio: 1.6,
      borderRadius: 12,
    },
    beside: { marginRight: -180 },
    above: { marginBottom: -50 },
  };
});
