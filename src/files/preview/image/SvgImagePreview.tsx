import { useCallback } from 'react';
import { inlined } from '@/files/preview/dataUrl';
import { svgPage } from '@/files/preview/framePages';
import { PreviewPage } from '@/files/preview/PreviewPage';
import { useTheme } from '@/ui/theme/theme';

/** `uri` is a data URL, a web address, or that of a file on this device. */
export function SvgImagePreview({ uri, label }: { uri: string; label: string }) {
  const { bg } = useTheme().colors;
  const makePage = useCallback(
    async () => svgPage(await inlined(uri, 'image/svg+xml'), bg),
    [uri, bg],
  );
  return <PreviewPage makePage={makePage} title={label} background={bg} testID="svg-preview" />;
}
