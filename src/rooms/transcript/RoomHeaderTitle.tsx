import { useTranslation } from 'react-i18next';
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { Text } from '@/ui/Text';

interface Props {
  name: string;
  /** The number of members, people and agents. */
  count: number | null;
  style?: StyleProp<ViewStyle>;
  textStyle?: StyleProp<TextStyle>;
  testID?: string;
}

/** The header does not grow with the text size, so the title may only grow a little. */
const line = { step: 'navigationTitle', maxFontSizeMultiplier: 1.5 } as const;

/** The room's name and number of members. Only the name is shortened if the line is too long. */
export function RoomHeaderTitle({ name, count, style, textStyle, testID }: Props) {
  const { t } = useTranslation();
  return (
    <View style={[styles.line, style]} testID={testID}>
      <Text {...line} numberOfLines={1} style={[styles.name, textStyle]}>
        {visibleName(name)}
      </Text>
      {/* Without a name, this text is only the number in brackets. */}
      {count !== null && (
        <Text {...line} style={[styles.count, textStyle]}>
          {t('spaces_title_with_count', { name: '', count })}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', flexShrink: 1, minWidth: 0 },
  name: { flexShrink: 1 },
  count: { flexShrink: 0 },
});
