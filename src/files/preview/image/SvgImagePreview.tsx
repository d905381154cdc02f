import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { withInlinedFile } from '@/files/preview/dataUrl';
import { svgPage } from '@/files/preview/framePages';
import { PreviewNote } from '@/files/preview/PreviewNote';
import { PreviewPage } from '@/files/preview/PreviewPage';
import { useTheme } from '@/ui/theme/theme';

/** `uri` is a data URL, a web address, or the address of a file on this device. */
export function SvgImagePreview({ uri, label }: { uri: string; label: string }) {
  const { t } = useTranslation();
  const { bg } = useTheme().colors;
  const [tries, setTries] = useState(1);
  const makePage = useCallback(
    async () => svgPage(await withInlinedFile(uri, 'image/svg+xml'), bg),
    [uri, bg],
  );
  return (
    <PreviewPage
      key={tries}
      makePage={makePage}
      title={label}
      background={bg}
      testID="svg-preview"
      failure={
        <PreviewNote
          text={t('spaces_attachment_preview_failed')}
          failed
          onPress={() => setTries(tries + 1)}
        />
      }
    />
  );
}
