import type { MarkedToken } from 'marked';
import { useCallback, useMemo } from 'react';
import { View } from 'react-native';
import { LongText } from '@/files/preview/LongText';
import { SourceText } from '@/files/preview/SourceText';
import { openUrl } from '@/platform/openUrl';
import { useLatest } from '@/ui/useLatest';
import { MarkdownBlock } from './MarkdownBlock';
import { OpenLink } from './MarkdownSpans';
import { linkKind, markdownBlocks } from './markdownBlocks';
import { useMarkdownStyles } from './markdownStyles';

interface Props {
  content: string;
  onResourcePress?: (href: string) => void;
}

export function MarkdownPreview({ content, onResourcePress }: Props) {
  const styles = useMarkdownStyles();
  const blocks = useMemo(() => markdownBlocks(content), [content]);
  const latestOnResourcePress = useLatest(onResourcePress);
  const openLink = useCallback(
    (href: string) => {
      const kind = linkKind(href);
      if (kind === 'resource') latestOnResourcePress()?.(href);
      // Android doesn't open "HTTPS:", so the scheme is written in lower case. A failure is ignored, for
      // example if there is no mail program.
      else if (kind === 'outside') openUrl(href.replace(/^\w+/, lowerCase)).catch(() => {});
    },
    [latestOnResourcePress],
  );

  const renderBlock = useCallback(
    ({ item, index }: { item: MarkedToken; index: number }) => (
      // Without the key, a recycled row would keep the sideways scroll position of its last block.
      <View key={index} style={styles.block}>
        <MarkdownBlock token={item} />
      </View>
    ),
    [styles],
  );

  if (!blocks) return <SourceText text={content} />;
  return (
    <OpenLink value={openLink}>
      <LongText
        data={blocks}
        renderItem={renderBlock}
        contentContainerStyle={styles.page}
        testID="markdown-preview"
      />
    </OpenLink>
  );
}

const lowerCase = (text: string) => text.toLowerCase();
