/*
 * Shows a message's pictures in a pager between a header and a bar with the position. The pager
 * model holds the page in view, the zoom and the download, while each page loads its own picture.
 * Swipes and buttons both go through the model's `turnTo`, which also clears the zoom and an old
 * download error. A page reports its zoom back, and this switches swiping off until the picture is
 * no longer zoomed.
 */
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { type EdgeInsets, useSafeAreaInsets } from 'react-native-safe-area-context';
import { MeasuredArea } from '@/files/preview/image/MeasuredArea';
import { PreviewHeader } from '@/files/preview/PreviewHeader';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';
import { GalleryPage } from './GalleryPage';
import {
  createGalleryPager,
  type GalleryInputs,
  type MessageGalleryImage,
  withinList,
} from './galleryPager';
import type { LoadGalleryImage, OnReconnect } from './galleryPicture';
import { Pager } from './Pager';

interface MessageImageGalleryProps<Image> extends GalleryInputs<Image> {
  /**
   * Read once, when the gallery mounts. A later change doesn't turn the page.
   */
  initialIndex: number;
  /** If this function or an image changes, the image is loaded again. */
  loadImage: LoadGalleryImage<Image>;
  /** Reports when pictures can be loaded again. By default, this is when the network is back. */
  onReconnect?: OnReconnect;
  onClose: () => void;
  closeIcon?: 'chevron-back' | 'close';
  /** Needed in a modal, which doesn't know the screen's safe area by itself. */
  safeAreaInsets?: EdgeInsets;
}

/** The pictures of one message, each on its own page. Only the page in view and its neighbours are loaded. */
export function MessageImageGallery<Image extends MessageGalleryImage>(
  props: MessageImageGalleryProps<Image>,
) {
  const { images, onDownload, onClose } = props;
  const { t } = useTranslation();
  const styles = useStyles();
  const ownInsets = useSafeAreaInsets();
  const { top, right, bottom, left } = props.safeAreaInsets ?? ownInsets;
  // Kept in state so that a new `initialIndex` from the parent doesn't build a new model, which
  // would lose the page in view, the zoom and the download state.
  const [initialIndex] = useState(props.initialIndex);
  const [state, gallery] = useModel(
    (inputs: () => GalleryInputs<Image>) => createGalleryPager(initialIndex, inputs),
    [initialIndex],
    { inputs: { images, onDownload } },
  );
  // Filled by the pager. A new `index` alone doesn't scroll it, since its `contentOffset` is fixed
  // when it mounts, so the buttons need this function.
  const jump = useRef<(index: number) => void>(null);
  // The list can shrink while the gallery is open: with a stored index of 4 and three images left,
  // page 2 is shown. An empty list gives 0, where there is no image, so nothing is drawn.
  const index = withinList(state.index, images);
  const image = images[index];
  // This return has to stay below the hooks, because React needs them to run in the same order on
  // each render.
  if (!image) return null;

  // `by` is -1 or 1. The model is asked first, and the pager scrolls only if the page has changed.
  // The scroll event then reports the same page, for which `turnTo` does nothing.
  const step = (
    by: number,
    icon: 'chevron-back' | 'chevron-forward',
    name: 'previous' | 'next',
  ) => (
    <AccessibleButton
      accessibilityLabel={t(`image_gallery_${name}`)}
      disabled={!images[index + by]}
      onPress={() => gallery.turnTo(index + by) && jump.current?.(index + by)}
      style={({ pressed }) => [styles.step, pressed && styles.pressed]}
      testID={`gallery-${name}`}
    >
      <Icon name={icon} tone={images[index + by] ? 'primary' : 'tertiary'} />
    </AccessibleButton>
  );

  // Pages more than one step away stay as empty views of full size, so that page 3 still begins at
  // three page widths. A new measured size gives the pager a new key, so it mounts again and
  // starts at the current page with the new width.
  return (
    // On Android, a modal is outside of the app's gesture root. The gallery may be in one, so it has its own
    // root.
    <GestureHandlerRootView
      style={[
        styles.page,
        { paddingTop: top, paddingRight: right, paddingBottom: bottom, paddingLeft: left },
      ]}
      testID="image-gallery"
    >
      <PreviewHeader
        name={image.name}
        detail={image.path}
        closeIcon={props.closeIcon}
        onClose={onClose}
        onDownload={onDownload && gallery.download}
        progress={state.downloading && <Spinner />}
      />
      <MeasuredArea>
        {(size) => (
          <Pager
            key={`${size.width} ${size.height}`}
            width={size.width}
            index={index}
            count={images.length}
            swipes={images.length > 1 && !state.zoomed}
            onTurn={gallery.turnTo}
            jump={jump}
          >
            {images.map((shown, page) => (
              <View key={shown.key} style={size} aria-hidden={page !== index}>
                {Math.abs(page - index) <= 1 && (
                  <GalleryPage
                    {...size}
                    image={shown}
                    loadImage={props.loadImage}
                    onReconnect={props.onReconnect}
                    isCurrent={page === index}
                    onZoomChange={gallery.setZoomed}
                    onClose={onClose}
                  />
                )}
              </View>
            ))}
          </Pager>
        )}
      </MeasuredArea>
      <View>
        <ErrorLine
          text={state.failedName !== null ? t('download_failed', { name: state.failedName }) : null}
          centred
          style={styles.failure}
          testID="gallery-error"
        />
      </View>
      {images.length > 1 && (
        <View style={styles.bar}>
          {step(-1, 'chevron-back', 'previous')}
          <Text
            step="secondary"
            tone="secondary"
            aria-live="polite"
            aria-label={t('image_gallery_position', { current: index + 1, total: images.length })}
            testID="gallery-position"
          >
            {index + 1} / {images.length}
          </Text>
          {step(1, 'chevron-forward', 'next')}
        </View>
      )}
    </GestureHandlerRootView>
  );
}

const useStyles = themedStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.bg },
  bar: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 24 },
  step: { width: 56, height: 56, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.4 },
  // The error lies over the pager. If the pager became smaller instead, its pictures would load again.
  failure: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    paddingHorizontal: 16,
    paddingVertical: 8,
    backgroundColor: colors.bg,
  },
}));
