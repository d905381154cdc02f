import { type ReactElement, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { surface } from '@/platform/surface';
import { DesktopPageHeader } from '@/ui/desktop/DesktopPage';
import { Text, type TextProps } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { HeaderBackButton } from './HeaderBackButton';

const SLOT_WIDTH = 48;
const LETTER_WIDTH = 10;

export interface AppPageHeaderProps {
  /** A text is shown as a heading, an element as it is. */
  title: string | ReactElement;
  titleProps?: Pick<TextProps, 'ellipsizeMode' | 'style'>;
  onBack?: () => void;
  /** Shown in place of the back button when there is no `onBack`. */
  leading?: ReactNode;
  trailing?: ReactNode;
  /** For a screen whose content is only `metrics.page.narrowWidth` wide. */
  narrow?: boolean;
  /** Small type. A title that is too long for one line is always set in small type, on two lines. */
  compact?: boolean;
  /** Whether the title reports a lost connection. */
  showsConnectivityStatus?: boolean;
  connectivityStatus?: string;
}

export function AppPageHeader({
  title,
  titleProps,
  onBack,
  leading,
  trailing,
  narrow,
  compact = false,
  showsConnectivityStatus = false,
  connectivityStatus,
}: AppPageHeaderProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const disconnected = showsConnectivityStatus && connectivityStatus === 'disconnected';
  const heading = typeof title === 'string' ? visibleSentence(title) : '';
  const words = disconnected ? t('app_header_disconnected', { title: heading }) : heading;
  const [endWidth, setEndWidth] = useState(SLOT_WIDTH);
  const isLong = useIsLong(words, endWidth) && !titleProps?.ellipsizeMode;
  if (surface === 'desktop') {
    const bar = { narrow, onBack, leading, actions: trailing };
    return <DesktopPageHeader title={words} {...bar} />;
  }
  return (
    <View style={[styles.bar, { paddingRight: endWidth }]}>
      {/* A text button at the end is wider than an icon. As much space at the start keeps a short title centred. */}
      <View style={[styles.slot, !isLong && { marginRight: endWidth - SLOT_WIDTH }]}>
        {onBack ? <HeaderBackButton onPress={onBack} /> : leading}
      </View>
      {typeof title !== 'string' ? (
        title
      ) : (
        <Text
          role="heading"
          numberOfLines={isLong ? 2 : 1}
          // The bar has space for two small lines or one large line.
          maxFontSizeMultiplier={isLong ? 1.2 : 1.8}
          step="navigationTitle"
          centred
          ellipsizeMode={titleProps?.ellipsizeMode}
          style={[styles.title, (compact || isLong) && styles.compactTitle, titleProps?.style]}
        >
          {words}
        </Text>
      )}
      {/* Outside the row's flow, so that a short title doesn't move while the width is being measured. */}
      <View
        style={[styles.slot, styles.end]}
        onLayout={({ nativeEvent }) => setEndWidth(nativeEvent.layout.width)}
      >
        {trailing}
      </View>
    </View>
  );
}

/** Estimates whether a title is too long for one line. A Chinese character counts as two letters. */
function useIsLong(title: string, slotWidth: number): boolean {
  const { width, fontScale } = useWindowDimensions();
  const letters = title.replace(/[^\0-\xff]/g, '..').length;
  return letters * LETTER_WIDTH * fontScale > width - 2 * slotWidth;
}

const useStyles = themedStyles((colors) => ({
  bar: {
    height: 48,
    flexDirection: 'row',
    alignItems: 'center',
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.bg,
  },
  slot: { minWidth: SLOT_WIDTH, height: 48, alignItems: 'center', justifyContent: 'center' },
  end: { position: 'absolute', top: 0, right: 0 },
  title: { flex: 1, minWidth: 0 },
  compactTitle: { fontSize: 14, lineHeight: 19 },
}));
