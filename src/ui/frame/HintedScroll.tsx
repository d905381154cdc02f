import { type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** The hint is shown when more than this many pixels are below the lower edge. */
const SLACK = 8;

interface Props {
  children: ReactNode;
  /** The style of the frame. It has to set the height. */
  style: ViewStyle;
}

/**
 * A scroll area that shows a hint while there is more content below, because some systems hide their
 * scroll bars.
 */
export function HintedScroll({ children, style }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const measured = useRef({ content: 0, height: 0, offset: 0 });
  const [hasMore, setHasMore] = useState(false);
  const measure = (part: Partial<typeof measured.current>) => {
    const { content, height, offset } = Object.assign(measured.current, part);
    setHasMore(height > 0 && content - height - offset > SLACK);
  };
  return (
    <View style={style}>
      <ScrollView
        nestedScrollEnabled
        persistentScrollbar
        keyboardShouldPersistTaps="handled"
        scrollEventThrottle={16}
        onLayout={({ nativeEvent }) => measure({ height: nativeEvent.layout.height })}
        onContentSizeChange={(_width, content) => measure({ content })}
        onScroll={({ nativeEvent }) => measure({ offset: nativeEvent.contentOffset.y })}
      >
        {children}
      </ScrollView>
      {hasMore && (
        <View aria-hidden style={styles.hint}>
          <Text step="metadata" tone="secondary">
            {t('desktop_scroll_more')}
          </Text>
          <Icon name="chevron-down" size={14} tone="secondary" />
        </View>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  hint: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    minHeight: 36,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surface,
    pointerEvents: 'none',
  },
}));
