import { Stack } from 'expo-router';
import { useCallback, useMemo } from 'react';
import { MessageImageGallery } from '@/files/gallery/MessageImageGallery';
import type { Attachment } from '@/model/attachment';
import { useGoBack } from '@/ui/useGoBack';
import { downloadGalleryImage, loadGalleryImage } from './chatGalleryImages';

interface Props {
  /** Undefined while it is being looked up. */
  machineId: string | null | undefined;
  images: readonly Attachment[];
  selectedPath: string;
}

export function ChatImageGalleryScreen({ machineId, images, selectedPath }: Props) {
  const goBack = useGoBack();
  const keyed = useMemo(() => images.map((image) => ({ ...image, key: image.path })), [images]);
  const loadImage = useCallback(
    (image: Attachment) => loadGalleryImage(machineId, image),
    [machineId],
  );
  return (
    <>
      {/* A swipe turns the page. */}
      <Stack.Screen options={{ fullScreenGestureEnabled: false }} />
      {machineId !== undefined && (
        <MessageImageGallery
          images={keyed}
          initialIndex={images.findIndex(({ path }) => path === selectedPath)}
          loadImage={loadImage}
          onDownload={(image) => downloadGalleryImage(machineId, image)}
          onClose={goBack}
        />
      )}
    </>
  );
}
