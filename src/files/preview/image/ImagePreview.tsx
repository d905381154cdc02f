import { useState } from 'react';
import { CANNOT_PREVIEW } from '@/files/preview/framePages';
import { PreviewNote } from '@/files/preview/PreviewNote';
import { MeasuredArea } from './MeasuredArea';
import { ZoomableImage } from './ZoomableImage';

interface Props {
  uri: string;
  name: string;
  onBackdropPress?: () => void;
}

export function ImagePreview({ uri, name, onBackdropPress }: Props) {
  // Counted, because an address may be megabytes long and makes a poor key.
  const [picture, setPicture] = useState({ uri, count: 0, failed: false });
  if (picture.uri !== uri) setPicture({ uri, count: picture.count + 1, failed: false });

  if (picture.failed) return <PreviewNote text={CANNOT_PREVIEW} />;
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
