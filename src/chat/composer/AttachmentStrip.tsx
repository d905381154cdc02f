import { type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Image, Pressable, ScrollView, StyleSheet, View, type ViewStyle } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { Icon, type IconName } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useOnChange } from '@/ui/useOnChange';
import type { FileChoice } from './fileChoices';

interface StripProps {
  /** An `AttachmentCard` for each file. */
  children: readonly ReactNode[];
  /** Chosen files that the phone still fetches. */
  choices?: readonly FileChoice[];
}

/** The attachments of a draft. Cards that are added scroll into view. */
export function AttachmentStrip({ children, choices = [] }: StripProps) {
  const styles = useStyles();
  const cards = [
    ...children,
    ...choices.map((choice) => <ChoiceCard key={choice.id} choice={choice} />),
  ];
  const scroller = useRef<ScrollView>(null);
  const cardCount = useRef(cards.length);
  // Without cards, there is no list that could report its size.
  useOnChange(cards.length === 0, () => {
    cardCount.current = 0;
  });
  if (cards.length === 0) return null;
  return (
    <ScrollView
      ref={scroller}
      horizontal
      onContentSizeChange={() => {
        if (cards.length > cardCount.current) scroller.current?.scrollToEnd();
        cardCount.current = cards.length;
      }}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={[styles.strip, keepsItsSwipe]}
      contentContainerStyle={styles.cards}
    >
      {cards}
    </ScrollView>
  );
}

function ChoiceCard({ choice }: { choice: FileChoice }) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <AttachmentCard
      name={choice.name}
      label={`${choice.name}, ${t('loading')}`}
      visual={
        <View style={styles.visual}>
          <Spinner aria-hidden />
        </View>
      }
      onRemove={() => choice.end(true)}
    />
  );
}

interface CardProps {
  name: string;
  /** What a screen reader says in place of the name. */
  label?: string;
  visual: ReactNode;
  /** A second line beneath the name. */
  children?: ReactNode;
  onPress?(): void;
  onRetry?(): void;
  onRemove(): void;
}

export function AttachmentCard({ name, label = name, visual, children, ...actions }: CardProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View style={styles.card} testID="upload-card">
      <Pressable
        role="button"
        accessibilityLabel={label}
        disabled={!actions.onPress}
        onPress={actions.onPress}
        style={styles.body}
      >
        {visual}
        <View style={styles.words}>
          <Text step="metadata" numberOfLines={1}>
            {visibleName(name)}
          </Text>
          {children}
        </View>
      </Pressable>
      {actions.onRetry && (
        <AccessibleButton
          accessibilityLabel={`${t('retry')} ${name}`}
          onPress={actions.onRetry}
          style={styles.action}
          testID="upload-retry"
        >
          <Icon name="refresh" size={18} tone="brand" />
        </AccessibleButton>
      )}
      <AccessibleButton
        accessibilityLabel={`${t('remove')} ${name}`}
        onPress={actions.onRemove}
        style={styles.action}
        testID="upload-cancel"
      >
        <Icon name="close" size={18} tone="secondary" />
      </AccessibleButton>
    </View>
  );
}

interface VisualProps {
  /** The address of a thumbnail. Without one the icon is shown. */
  uri?: string | null;
  icon: { name: IconName; tone: 'brand' | 'secondary' | 'error' };
  /** Is drawn over the darkened thumbnail. */
  progress?: ReactNode;
}

export function AttachmentVisual({ uri, icon, progress }: VisualProps) {
  const styles = useStyles();
  // The icon replaces a picture that can't be drawn: a damaged one, or an SVG on a phone.
  const [undrawable, setUndrawable] = useState(false);
  if (!uri || undrawable) {
    return (
      <View style={[styles.visual, icon.tone === 'brand' && styles.tinted]}>
        <Icon {...icon} size={20} />
      </View>
    );
  }
  return (
    <View style={styles.visual}>
      <Image source={{ uri }} onError={() => setUndrawable(true)} style={StyleSheet.absoluteFill} />
      {progress ? <View style={styles.shade}>{progress}</View> : null}
    </View>
  );
}

/** A swipe beyond the last card must not show the next page of a room's workspace. */
const keepsItsSwipe = { overscrollBehaviorX: 'contain' } as ViewStyle;

const centred = { alignItems: 'center', justifyContent: 'center' } as const;

const useStyles = themedStyles((colors) => ({
  // The negative margins let the cards scroll up to the edges of the screen.
  strip: { flexGrow: 0, marginHorizontal: -12 },
  cards: { gap: 8, paddingHorizontal: 12 },
  card: {
    minWidth: 180,
    maxWidth: 240,
    flexDirection: 'row',
    borderWidth: 1,
    borderRadius: 14,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  body: {
    flexGrow: 1,
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 6,
    paddingRight: 0,
  },
  visual: {
    ...centred,
    width: 44,
    height: 44,
    borderRadius: 9,
    overflow: 'hidden',
    backgroundColor: colors.selectionBackgroundInactive,
  },
  tinted: { backgroundColor: colors.brandLight },
  shade: { ...StyleSheet.absoluteFill, ...centred, backgroundColor: fixedColors.scrim },
  words: { flexGrow: 1, flexShrink: 1, gap: 6 },
  action: { ...centred, width: 40 },
}));
