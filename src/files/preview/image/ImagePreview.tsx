import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { PreviewNote } from '@/files/preview/PreviewNote';
import { MeasuredArea } from './MeasuredArea';
import { ZoomableImage } from './ZoomableImage';

interface Props {
  uri: string;
  name: string;
  onBackdropPress?: () => void;
}

export function ImagePreview({ uri, name, onBackdropPress }: Props) {
  const { t } = useTranslation();
  // The component's key is a count and not the URI, which may be megabytes long.
  const [picture, setPicture] = useState({ uri, count: 0, failed: false });
  const draw = () => setPicture({ uri, count: picture.count + 1, failed: false });
  if (picture.uri !== uri) draw();

  if (picture.failed)
    return <PreviewNote text={t('spaces_attachment_preview_failed')} failed onPress={draw} />;
  return (
    <MeasuredArea>
      {(size) => (
        <ZoomableImage
          key={picture.count}
          {...size}
          uri={uri}
          accessibilityLabel={name}
          onBackdropPress={onBackdropPress}
          onError={() => setPicture({ ...picture, failed: true })}
        />
      )}
    </MeasuredArea>
  );
}
