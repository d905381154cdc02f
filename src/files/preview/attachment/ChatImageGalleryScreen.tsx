import { Stack } from 'expo-router';
import { useCallback, useMemo } from 'react';
import { MessageImageGallery } from '@/files/gallery/MessageImageGallery';
import type { Attachment } from '@/model/message/attachment';
import { onMachineReturn } from '@/sync/relay/status/machineConnection';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { useGoBack } from '@/ui/frame/useGoBack';
import { downloadGalleryImage, loadGalleryImage } from './chatGalleryImages';

interface Props {
  /** Undefined while the machine is being looked up, null if there is none. */
  machineId: string | null | undefined;
  images: readonly Attachment[];
  selectedPath: string;
}

export function ChatImageGalleryScreen({ machineId, images, selectedPath }: Props) {
  const goBack = useGoBack();
  const keyed = useMemo(() => images.map((image) => ({ ...image, key: image.path })), [images]);
  // Right after the app's start, pictures can't load yet. Until the app has connected, `loadImage` never
  // ends. After that, the pictures load with a new `loadImage`.
  const relay = useRelayConnectivitySnapshot();
  const isFirstAttempt = relay?.reason === 'initial_connect' && relay.retryAttempt === 0;
  const waits = (isFirstAttempt && relay.phase === 'connecting') || machineId === undefined;
  const loadImage = useCallback(
    (image: Attachment, signal: AbortSignal) =>
      waits ? new Promise<never>(() => {}) : loadGalleryImage(machineId, image, signal),
    [machineId, waits],
  );
  const onReconnect = useCallback(
    (listener: () => void) => (machineId ? onMachineReturn(machineId, listener) : () => {}),
    [machineId],
  );
  return (
    <>
      {/* A swipe shows the next picture, so it must not close this screen. */}
      <Stack.Screen options={{ fullScreenGestureEnabled: false }} />
      <MessageImageGallery
        images={keyed}
        initialIndex={images.findIndex(({ path }) => path === selectedPath)}
        loadImage={loadImage}
        onReconnect={onReconnect}
        onDownload={(image) => downloadGalleryImage(machineId, image)}
        onClose={goBack}
      />
    </>
  );
}
