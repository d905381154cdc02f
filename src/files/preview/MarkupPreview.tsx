import { type ReactNode, useCallback, useMemo, useState } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { SvgImagePreview } from './image/SvgImagePreview';
import { PreviewPage } from './PreviewPage';
import { PreviewToolbar } from './PreviewToolbar';
import { SourceText } from './SourceText';

export function HtmlPreview({ content }: { content: string }) {
  const makePage = useCallback(() => content, [content]);
  return (
    <PreviewModeToggle label="HTML Preview" source={content}>
      <PreviewPage
        scripts
        makePage={makePage}
        title="HTML Preview"
        background={fixedColors.paper}
        testID="html-preview"
      />
    </PreviewModeToggle>
  );
}

/**
 * Half of a character, as at the end of a text that was cut. Replaced, because `encodeURIComponent` would
 * throw.
 */
const HALF_CHARACTER = /[\ud800-\udfff]/gu;

export function SvgPreview({ content }: { content: string }) {
  const encoded = useMemo(
    () => encodeURIComponent(content.replace(HALF_CHARACTER, '\ufffd')),
    [content],
  );
  return (
    <PreviewModeToggle label="SVG Preview" source={content}>
      <SvgImagePreview uri={`data:image/svg+xml;charset=utf-8,${encoded}`} label="SVG" />
    </PreviewModeToggle>
  );
}

/** Shows the drawn file or its source, with a button to switch. */
function PreviewModeToggle(props: { label: string; source: string; children: ReactNode }) {
  const [showsSource, setShowsSource] = useState(false);
  if (!props.source) return null;
  return (
    <>
      <PreviewToolbar label={showsSource ? 'Source' : props.label}>
        <Pressable
          role="button"
          onPress={() => setShowsSource(!showsSource)}
          style={({ pressed }) => [styles.button, pressed && styles.pressed]}
          testID="preview-mode-toggle"
        >
          <Text step="compactAction" tone="brand">
            {showsSource ? 'Preview' : 'Source'}
          </Text>
        </Pressable>
      </PreviewToolbar>
      {showsSource ? <SourceText text={props.source} /> : props.children}
    </>
  );
}

const styles = StyleSheet.create({
  button: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 16 },
  pressed: { opacity: 0.4 },
});
