/*
 * Draws the page that takes the place of an empty list of rooms: an illustration, a title, a short
 * text and a button that calls `onCreate`, followed by the caller's `children`. The illustration
 * consists of plain views and icons, so it takes its colours from the theme and needs no image.
 * The page and the illustration share one set of styles.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { themedStyles } from '@/ui/theme/themedStyles';
import { tint } from '@/ui/theme/tones';

/** The empty list of rooms. New users see it first. */
export function NoRooms({ onCreate, children }: { onCreate(): void; children?: ReactNode }) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <ScrollView contentContainerStyle={styles.page} testID="rooms-empty">
      <Conversation />
      <Text role="heading" step="sectionTitle" centred style={styles.title}>
        {t('spaces_empty_title')}
      </Text>
      <Text step="secondary" tone="secondary" centred style={styles.text}>
        {t('spaces_empty_body')}
      </Text>
      <Button
        pill
        icon="add"
        label={t('spaces_create_action')}
        onPress={onCreate}
        style={styles.create}
        testID="rooms-create"
      />
      {children}
    </ScrollView>
  );
}

/** An illustration: a person writes, the user answers, and an agent is typing. */
function Conversation() {
  // The bars stand for lines of text, so there is nothing to translate, and `aria-hidden` keeps
  // the picture from screen readers. The halo comes first in order to lie behind the bubbles. The
  // typing dots fade from 1 over 0.6 to 0.3. These opacities are also the React keys, so they must
  // differ from each other.
  const styles = useStyles();
  return (
    <View aria-hidden style={styles.picture}>
      <View style={styles.halo} />
      <View style={styles.turn}>
        <View style={[styles.face, styles.person]}>
          <Icon name="person" size={17} tone="warning" />
        </View>
        <View style={[styles.bubble, styles.theirs]}>
          <View style={[styles.words, { width: 104 }]} />
          <View style={[styles.words, { width: 64 }]} />
        </View>
      </View>
      <View style={[styles.bubble, styles.own]}>
        <View style={[styles.words, styles.ownWords, { width: 112 }]} />
        <View style={[styles.words, styles.ownWords, { width: 76 }]} />
      </View>
      <View style={[styles.turn, styles.lastTurn]}>
        <View style={styles.face}>
          <Icon name="sparkles" size={17} tone="brand" />
        </View>
        <View style={[styles.bubble, styles.theirs, styles.typing]}>
          {[1, 0.6, 0.3].map((opacity) => (
            <View key={opacity} style={[styles.dot, { opacity }]} />
          ))}
        </View>
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors, isDark) => {
  // The base of faces and bubbles. The light theme tints the shadow with the brand's colour, while
  // the dark theme uses a lighter surface and a shadow in the background's colour.
  const raised = {
    backgroundColor: isDark ? colors.surfaceHover : colors.bg,
    boxShadow: `0px 6px 18px ${isDark ? colors.bg : tint(colors.brand)}`,
  };
  // In the style arrays above, the later entry wins, so `person` must follow `face`, and `own`
  // must follow `bubble`. Some numbers depend on each other: the halo is centred because (244 -
  // 204) / 2 = 20, and it is a circle because 102 is half of 204. Likewise, the radius 18 makes a
  // round face of 36. `flexGrow` on the page centres short content and still lets longer content
  // scroll.
  return {
    page: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 16 },
    title: { marginTop: 32, fontSize: 22, lineHeight: 28 },
    text: { marginTop: 8, maxWidth: 300, lineHeight: 22 },
    create: { marginTop: 28, marginBottom: 8, minWidth: 200 },

    picture: { width: 244, height: 204, justifyContent: 'center', gap: 12 },
    halo: {
      position: 'absolute',
      left: 20,
      width: 204,
      height: 204,
      borderRadius: 102,
      backgroundColor: colors.brandLight,
    },
    turn: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
    lastTurn: { marginLeft: 18 },
    face: {
      ...raised,
      width: 36,
      height: 36,
      borderRadius: 11,
      alignItems: 'center',
      justifyContent: 'center',
    },
    person: { borderRadius: 18 },
    bubble: { ...raised, gap: 7, padding: 14, borderRadius: 16 },
    theirs: { borderBottomLeftRadius: 5 },
    own: {
      alignSelf: 'flex-end',
      borderBottomRightRadius: 5,
      backgroundColor: fixedColors.action,
    },
    words: {
      height: 6,
      borderRadius: 3,
      backgroundColor: isDark ? colors.textTertiary : colors.groupedSeparator,
    },
    ownWords: { opacity: 0.8, backgroundColor: fixedColors.onColor },
    typing: { flexDirection: 'row', gap: 5 },
    dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.brand },
  };
});
