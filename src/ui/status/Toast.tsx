import { useCallback, useEffect, useMemo, useState } from 'react';
import { StyleSheet, Text, type TextStyle, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { AnimatedView, cssAnimation } from '@/platform/animatedView';
import { useLatest } from '@/ui/useLatest';
import { useLiveText } from './useLiveText';

export type ToastType = 'error' | 'success' | 'info';
export type ToastState = { message: string; type: ToastType } | null;

/**
 * The toast of a screen. A new message replaces the old one. With `toastCount` as the key of the `Toast`, a message
 * that equals the shown one is shown from the start again.
 */
export function useToast() {
  const [toast, setToast] = useState<ToastState>(null);
  const [toastCount, setToastCount] = useState(0);
  const showToast = useCallback((message: string, type: ToastType = 'error') => {
    setToast({ message, type });
    setToastCount((count) => count + 1);
  }, []);
  const hideToast = useCallback(() => setToast(null), []);
  return { toast, toastCount, showToast, hideToast };
}

export interface ToastProps {
  message: string;
  visible: boolean;
  type?: ToastType;
  /** Called when the toast has faded out, but not when a newer message replaces it. */
  onHide?: () => void;
  /** How many milliseconds the toast stays fully visible. */
  duration?: number;
  /** The distance from the lower edge of the frame around the toast. */
  bottom?: number;
  textStyle?: Omit<TextStyle, 'color'>;
}

const fadeIn = 200;
const fadeOut = 300;

function fading(duration: number) {
  const total = fadeIn + duration + fadeOut;
  const at = (time: number) => `${(100 * time) / total}%` as const;
  return cssAnimation({
    animationName: {
      '0%': { opacity: 0 },
      [at(fadeIn)]: { opacity: 1 },
      [at(fadeIn + duration)]: { opacity: 1 },
      '100%': { opacity: 0 },
    },
    animationDuration: total,
    animationFillMode: 'forwards',
  });
}

export function Toast({
  message,
  visible,
  type = 'error',
  onHide,
  duration = 2800,
  bottom = 96,
  textStyle,
}: ToastProps) {
  const fadeInAndOut = useMemo(() => fading(duration), [duration]);
  const latestOnHide = useLatest(onHide);

  // biome-ignore lint/correctness/useExhaustiveDependencies(message): a new message restarts the time
  useEffect(() => {
    if (!visible) return;
    const end = setTimeout(() => latestOnHide()?.(), fadeIn + duration + fadeOut);
    return () => clearTimeout(end);
  }, [visible, message, duration, latestOnHide]);

  const shownText = visibleSentence(message);
  useLiveText(visible && shownText);
  if (!visible) return null;
  const { text, ...pill } = schemes[type];
  return (
    <View style={[styles.layer, { bottom }]}>
      <AnimatedView
        key={message}
        role="alert"
        accessibilityLiveRegion="polite"
        style={[styles.pill, pill, fadeInAndOut]}
      >
        <Text numberOfLines={2} style={[styles.text, textStyle, { color: text }]}>
          {shownText}
        </Text>
      </AnimatedView>
    </View>
  );
}

/** The colours are the same in the light and the dark theme. */
const schemes = {
  error: { backgroundColor: '#fff1f2', borderColor: '#fecdd3', text: '#be123c' },
  success: { backgroundColor: '#f0fdf4', borderColor: '#bbf7d0', text: '#15803d' },
  info: { backgroundColor: '#eef2ff', borderColor: '#c7d2fe', text: '#4338ca' },
};

const styles = StyleSheet.create({
  layer: {
    position: 'absolute',
    left: 24,
    right: 24,
    zIndex: 1000,
    elevation: 1000,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  pill: {
    maxWidth: 360,
    paddingHorizontal: 18,
    paddingVertical: 10,
    borderRadius: 999,
    borderWidth: StyleSheet.hairlineWidth,
    boxShadow: '0px 6px 20px rgba(0, 0, 0, 0.10)',
  },
  text: { fontSize: 13, lineHeight: 18, fontWeight: '600', textAlign: 'center' },
});
