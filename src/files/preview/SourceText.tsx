import { useMemo } from 'react';
import { StyleSheet } from 'react-native';
import { LongText } from '@/files/preview/LongText';
import { visibleCode } from '@/model/text/visibleText';
import { leaveUntranslated } from '@/platform/pageTranslation';
import { Text } from '@/ui/Text';
import { codeText } from './code/codeStyles';
import { drawnPieces } from './textPieces';

/** Shows a text as it is written, without formatting. Long lines are wrapped. */
export function SourceText({ text }: { text: string }) {
  const pieces = useMemo(() => drawnPieces(text), [text]);
  return (
    <LongText
      data={pieces}
      renderItem={renderPiece}
      contentContainerStyle={styles.page}
      testID="source-preview"
    />
  );
}

const renderPiece = ({ item }: { item: string }) => (
  <Text ref={leaveUntranslated} selectable style={codeText}>
    {visibleCode(item) || ' '}
  </Text>
);

const styles = StyleSheet.create({ page: { padding: 16 } });
