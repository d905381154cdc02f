import { useEffect, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { getPreviewFileType, getPreviewLanguage } from '@/files/fileTypes';
import { runtimePlatform } from '@/platform/os';
import { limitSelectAll } from '@/platform/selectAll';
import { CodePreview } from './code/CodePreview';
import { useHighlight } from './code/useHighlight';
import { getDataUrl } from './dataUrl';
import { ImagePreview } from './image/ImagePreview';
import { SvgImagePreview } from './image/SvgImagePreview';
import { HtmlPreview, SvgPreview } from './MarkupPreview';
import { MediaPreview } from './MediaPreview';
import { MarkdownPreview } from './markdown/MarkdownPreview';
import { PreviewNote } from './PreviewNote';
import { PreviewToolbar } from './PreviewToolbar';
import { PdfPreview } from './pdf/PdfPreview';

export interface FilePreviewInputs {
  filename: string;
  content: string | null;
  /** The file's bytes: base64, a data URL, or the address of a file on this device. */
  data: string | null;
  loading: boolean;
  error: string;
  /** Lines of code to mark and bring into view, counted from 1. */
  targetLine?: number;
  targetEndLine?: number;
  /** Called when a link to another file is pressed in a markdown file. */
  onResourcePress?: (href: string) => void;
  onImageBackdropPress?: () => void;
}

/** Stands in a decoded text for each piece of the file that isn't UTF-8. */
const UNREADABLE = '\uFFFD';

/** Shows a file whose contents the caller has loaded. The file's name decides how. */
export function FilePreview(props: FilePreviewInputs) {
  const { t } = useTranslation();
  const isShown = !props.loading && !props.error;
  const area = useRef<View>(null);
  useEffect(() => {
    if (runtimePlatform !== 'web') return;
    const element = area.current as unknown as HTMLElement;
    // The last element is the file's text. Notes about the file are above it.
    return limitSelectAll(element, () => element.lastElementChild);
  }, []);
  return (
    <View ref={area} style={styles.area} testID="file-preview">
      {isShown && props.content?.includes(UNREADABLE) && (
        <PreviewToolbar label={t('file_characters_unreadable')} />
      )}
      <Contents key={props.filename} {...props} />
    </View>
  );
}

function Contents(props: FilePreviewInputs) {
  const { filename: name, data, error } = props;
  // A byte order mark isn't part of the text, so it is not shown.
  const content = props.content?.replace(/^\uFEFF/, '') ?? null;
  const { t } = useTranslation();
  const type = getPreviewFileType(name);
  // The highlighter loads while the file itself is still being read.
  const highlight = useHighlight(type === 'code');
  const uri = useMemo(() => data && getDataUrl(name, data), [name, data]);

  if (props.loading) return <PreviewNote text={t('loading')} />;
  if (error) return <PreviewNote text={error} failed />;
  if (uri) {
    if (type === 'svg') return <SvgImagePreview uri={uri} label={name} />;
    if (type === 'pdf') return <PdfPreview uri={uri} name={name} />;
    if (type === 'audio' || type === 'video') {
      return <MediaPreview kind={type} uri={uri} name={name} />;
    }
    if (type === 'image') {
      return <ImagePreview uri={uri} name={name} onBackdropPress={props.onImageBackdropPress} />;
    }
  }
  if (content === null) return <PreviewNote text={t('preview_not_supported')} />;
  if (type === 'html') return <HtmlPreview content={content} />;
  if (type === 'svg') return <SvgPreview content={content} />;
  if (type === 'markdown') {
    return <MarkdownPreview content={content} onResourcePress={props.onResourcePress} />;
  }
  if (!content) return null;
  return (
    <CodePreview
      content={content}
      language={getPreviewLanguage(name)}
      highlight={highlight}
      targetLine={props.targetLine}
      targetEndLine={props.targetEndLine}
    />
  );
}

const styles = StyleSheet.create({ area: { flex: 1 } });
