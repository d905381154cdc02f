import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { withInlinedFile } from '@/files/preview/dataUrl';
import { pdfPage } from '@/files/preview/framePages';
import { PreviewPage } from '@/files/preview/PreviewPage';
import { useTheme } from '@/ui/theme/theme';

/** Android's web view can't show PDFs, so the page contains a viewer of its own. */
export function PdfPreview({ uri, name }: { uri: string; name: string }) {
  const { colors, isDark } = useTheme();
  const background = colors.groupedBackground;
  const failure = useTranslation().t('preview_not_supported');
  const makePage = useCallback(async () => {
    const { script } = await import('./viewerBundle.generated');
    return pdfPage(await withInlinedFile(uri, 'application/pdf'), script, {
      background,
      isDark,
      failure,
    });
  }, [uri, background, isDark, failure]);
  return (
    <PreviewPage
      scripts
      makePage={makePage}
      title={name}
      background={background}
      testID="pdf-preview"
    />
  );
}
