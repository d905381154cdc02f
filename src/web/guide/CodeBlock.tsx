/*
 * Draws code on a dark panel made to look like a terminal window, with a copy button in its bar.
 * The same `code` string goes to the copy hook and to the display, so splitting and colouring the
 * lines has no effect on what is copied. The panel and its texts have fixed colours, not those of
 * the theme.
 */
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, View } from 'react-native';
import { leaveUntranslated } from '@/platform/pageTranslation';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { useCopyFeedback } from '@/ui/input/useCopyFeedback';
import { Text } from '@/ui/Text';
import { monospace } from '@/ui/theme/monospace';
import { pageTypography } from '@/web/frame/pageTypography';

/** Text for a terminal or a file, with a button that copies all of it. */
export function CodeBlock({ code, testID }: { code: string; testID?: string }) {
  const { t } = useTranslation();
  // The state picks the label of the button: one text after success, one after a failure, and
  // "copy" in any other state.
  const [copied, copy] = useCopyFeedback(code, 2000);
  // A line is drawn faint if it starts with # or //, spaces aside: "  # install" is faint, "npm
  // start # install" is not. The line break is put before each line but the first, so "a\nb"
  // becomes "a" and "\nb", with no extra break at the end.
  return (
    <View style={styles.panel} testID={testID}>
      <View style={styles.bar}>
        {dots.map((backgroundColor) => (
          <View key={backgroundColor} aria-hidden style={[styles.dot, { backgroundColor }]} />
        ))}
        <AccessibleButton onPress={copy} style={styles.copy}>
          <Text step="metadata" style={styles.faint}>
            {t(
              copied === 'copied'
                ? 'copied'
                : copied === 'failed'
                  ? 'spaces_share_copy_failed'
                  : 'copy',
            )}
          </Text>
        </AccessibleButton>
      </View>
      <ScrollView horizontal contentContainerStyle={styles.lines}>
        <Text ref={leaveUntranslated} style={[pageTypography.code, monospace, styles.code]}>
          {code.split('\n').map((line, index) => (
            <Text key={index} style={/^\s*(#|\/\/)/.test(line) && styles.faint}>
              {index > 0 && '\n'}
              {line}
            </Text>
          ))}
        </Text>
      </ScrollView>
    </View>
  );
}

/**
 * The colours are also the React keys of the dots, so no two may be equal.
 */
const dots = ['#ff5f57', '#febc2e', '#28c840'];

const styles = StyleSheet.create({
  panel: { borderRadius: 16, overflow: 'hidden', backgroundColor: '#161821' },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    paddingLeft: 16,
    paddingRight: 6,
    backgroundColor: '#22252f',
  },
  dot: { width: 11, height: 11, borderRadius: 6 },
  copy: { minHeight: 44, marginLeft: 'auto', justifyContent: 'center', paddingHorizontal: 12 },
  lines: { padding: 18 },
  code: { color: '#e6e8ef' },
  faint: { color: '#9aa0b0' },
});
