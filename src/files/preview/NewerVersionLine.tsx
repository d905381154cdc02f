import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { PreviewToolbar } from './PreviewToolbar';

interface Props {
  /** Says that the file may be newer than what is shown. If empty, there is no line. */
  text: string;
  reading: boolean;
  /** Reads the file again. */
  onPress(): void;
}

/** A line above a file that may have changed since it was read. A press on the line reads the file. */
export function NewerVersionLine({ text, reading, onPress }: Props) {
  const { t } = useTranslation();
  if (!text) return null;
  return (
    <View role="status" accessibilityLiveRegion="polite">
      <AccessibleButton busy={reading} onPress={onPress} testID="file-newer-version">
        <PreviewToolbar label={text}>
          <View style={styles.action}>
            <Text step="compactAction" tone={reading ? 'muted' : 'brand'}>
              {t('refresh')}
            </Text>
          </View>
        </PreviewToolbar>
      </AccessibleButton>
    </View>
  );
}

const styles = StyleSheet.create({
  action: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 16 },
});
