import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';
import { Text } from '@/ui/Text';
import { HeadEllipsisText } from '@/ui/text/HeadEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  title: string;
  /** Stands beside the title. */
  mark?: ReactNode;
  path?: string;
  onBack?: () => void;
  /** The actions. */
  children: ReactNode;
}

export function PanelHeader({ title, mark, path, onBack, children }: Props) {
  const styles = useStyles();
  return (
    <View style={[styles.bar, !onBack && styles.withoutBack]}>
      {onBack && <HeaderBackButton onPress={onBack} />}
      <View style={styles.words}>
        <View style={styles.titleLine}>
          <Text
            role="heading"
            step="navigationTitle"
            numberOfLines={1}
            ellipsizeMode="middle"
            style={styles.title}
          >
            {visibleName(title)}
          </Text>
          {mark}
        </View>
        {path ? (
          <HeadEllipsisText step="metadata" tone="muted" testID="file-browser-path">
            {path}
          </HeadEllipsisText>
        ) : null}
      </View>
      {children}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    height: 56,
    flexDirection: 'row',
    alignItems: 'center',
    paddingRight: 6,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  withoutBack: { paddingLeft: 16 },
  words: { flex: 1, marginRight: 4 },
  titleLine: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flexShrink: 1 },
}));
