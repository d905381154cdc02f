import { useCallback } from 'react';
import { getMimeType } from '@/files/fileTypes';
import { useTheme } from '@/ui/theme/theme';
import { withInlinedFile } from './dataUrl';
import { mediaPage } from './framePages';
import { PreviewPage } from './PreviewPage';

interface Props {
  kind: 'audio' | 'video';
  uri: string;
  name: string;
}

export function MediaPreview({ kind, uri, name }: Props) {
  const { bg } = useTheme().colors;
  const makePage = useCallback(
    async () => mediaPage(kind, await withInlinedFile(uri, getMimeType(name)), bg),
    [kind, uri, name, bg],
  );
  return (
    <PreviewPage scripts makePage={makePage} title={name} background={bg} testID="media-preview" />
  );
}
