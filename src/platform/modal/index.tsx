import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { type ModalProps, StyleSheet, View } from 'react-native';
import { currentPlace, openFocusLayer } from './focusLayers';
import { ignoreHeldFinger } from './heldFinger';

export const leavingModalHoldsFocus = false;

/**
 * What a phone's system does for a modal. The one opened last lies on top and has the focus from its
 * first frame to the press that closes it, however long it takes to come and go.
 */
export function Modal(props: ModalProps) {
  const { visible = true, onDismiss } = props;
  const [isPresent, setIsPresent] = useState(visible);
  if (visible && !isPresent) setIsPresent(true);
  if (!isPresent) return null;
  const leave = () => {
    setIsPresent(false);
    onDismiss?.();
  };
  return <PresentModal {...props} visible={visible} onLeft={leave} />;
}

const ANIMATION_MS = 250;
const ENTRANCES = {
  none: [],
  fade: [{ opacity: 0 }, { opacity: 1 }],
  slide: [{ transform: 'translateY(100%)' }, { transform: 'translateY(0)' }],
};

function PresentModal({ visible, animationType, ...props }: ModalProps & { onLeft(): void }) {
  const { transparent, onShow, onRequestClose, onLeft, children, ...view } = props;
  const role = visible ? (view.role ?? 'dialog') : 'none';
  const layer = useRef<View>(null);
  // Read before anything of the modal is there: a field in it may focus itself.
  const [opener] = useState(currentPlace);
  const requestClose = useEffectEvent(() => onRequestClose?.(undefined as never));
  const shown = useEffectEvent(() => onShow?.(undefined as never));
  const left = useEffectEvent(onLeft);

  useLayoutEffect(() => {
    if (!visible) return;
    ignoreHeldFinger();
    const close = openFocusLayer(layer.current as unknown as HTMLElement, opener, requestClose);
    shown();
    return close;
  }, [visible, opener]);

  useLayoutEffect(() => {
    const element = layer.current as unknown as HTMLElement;
    const animation = element.animate(ENTRANCES[animationType ?? 'none'], {
      duration: animationType && animationType !== 'none' ? ANIMATION_MS : 0,
      direction: visible ? 'normal' : 'reverse',
      easing: 'ease-out',
      fill: visible ? 'none' : 'forwards',
    });
    if (!visible) animation.onfinish = left;
    return () => animation.cancel();
  }, [visible, animationType]);

  return createPortal(
    <View
      {...view}
      ref={layer}
      role={role}
      aria-modal={role === 'dialog' || undefined}
      tabIndex={-1}
      style={[styles.layer, !transparent && styles.opaque, !visible && styles.leaving]}
    >
      {children}
    </View>,
    document.body,
  );
}

const styles = StyleSheet.create({
  layer: {
    position: 'fixed' as 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: 9999,
    outlineWidth: 0,
  },
  opaque: { backgroundColor: 'white' },
  leaving: { pointerEvents: 'none' },
});
