/*
 * Draws one page of the gallery from a picture model that it creates for its image. The model's
 * state picks what is on screen: a retry button after a failure, a note while there is no URI yet,
 * otherwise an SVG view or a zoomable image. A zoomable image that can't be drawn reports this to
 * the model, which brings up the retry button. Zoom changes go up to the gallery.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet } from 'react-native';
import type { Size } from '@/files/preview/image/imageBackdrop';
import { SvgImagePreview } from '@/files/preview/image/SvgImagePreview';
import { ZoomableImage } from '@/files/preview/image/ZoomableImage';
import { PreviewNote } from '@/files/preview/PreviewNote';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import type { MessageGalleryImage } from './galleryPager';
import {
  createGalleryPicture,
  isSvgPicture,
  type LoadGalleryImage,
  type OnReconnect,
} from './galleryPicture';

interface Props<Image> extends Size {
  image: Image;
  loadImage: LoadGalleryImage<Image>;
  onReconnect?: OnReconnect;
  isCurrent: boolean;
  onZoomChange: (zoomed: boolean) => void;
  onClose: () => void;
}

export function GalleryPage<Image extends MessageGalleryImage>(props: Props<Image>) {
  const { image, loadImage, onReconnect, isCurrent, onZoomChange } = props;
  const { t } = useTranslation();
  const [{ uri, failed }, picture] = useModel(
    () => createGalleryPicture((signal) => loadImage(image, signal), onReconnect),
    [image, loadImage, onReconnect],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies(uri): a new picture is not zoomed
  useEffect(() => {
    // Only the page in view may reset the zoom. Otherwise a neighbour whose picture arrives later
    // would clear the zoom of the picture being looked at, and swiping would be enabled again.
    if (isCurrent) onZoomChange(false);
  }, [isCurrent, uri, onZoomChange]);

  // This is checked before `uri`, because a picture that was loaded but couldn't be drawn has both
  // a URI and `failed`.
  if (failed) {
    return (
      <Pressable
        role="button"
        accessibilityLabel={t('retry')}
        onPress={picture.retry}
        style={styles.retry}
        testID="gallery-retry"
      >
        <Icon name="refresh" size={28} tone="secondary" />
        <Text step="secondary" tone="secondary" centred>
          {t('spaces_attachment_preview_failed')}
        </Text>
      </Pressable>
    );
  }
  if (uri === null) return <PreviewNote />;
  if (isSvgPicture(image.name, uri)) return <SvgImagePreview uri={uri} label={image.name} />;
  return (
    <ZoomableImage
      uri={uri}
      width={props.width}
      height={props.height}
      accessibilityLabel={image.name}
      offscreen={!isCurrent}
      onZoomChange={onZoomChange}
      onBackdropPress={isCurrent ? props.onClose : undefined}
      onError={picture.fail}
    />
  );
}

const styles = StyleSheet.create({
  retry: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
});
