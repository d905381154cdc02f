import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { followPulls } from './followPulls';
import type { PullControlProps } from './types';

/** How far the content has to be pulled, in pixels. */
const PULL_DISTANCE = 80;
const DISC = 36;
/** The disc's distance from the top of the content during a refresh. */
const REST_AT = 12;

/**
 * A browser has no pull control. In its place, a disc with a spinner moves down over the pulled content.
 */
export function PullControl(props: PullControlProps) {
  const { refreshing, color, backgroundColor, children } = props;
  const frame = useRef<View>(null);
  const latest = useRef(props);
  const [pulled, setPulled] = useState(0);

  useEffect(() => {
    latest.current = props;
  });
  useEffect(
    () =>
      followPulls(frame.current as unknown as HTMLElement, setPulled, (distance) => {
        setPulled(0);
        if (distance >= PULL_DISTANCE && !latest.current.refreshing) latest.current.onRefresh();
      }),
    [],
  );

  const share = refreshing ? 1 : Math.min(pulled / PULL_DISTANCE, 1);
  const top = (DISC + REST_AT) * share - DISC;
  return (
    <View ref={frame} style={styles.frame}>
      {children}
      {share > 0 && (
        <View style={[styles.disc, { top, opacity: share, backgroundColor }]} testID="pull-spinner">
          <ActivityIndicator color={color} animating={refreshing} hidesWhenStopped={false} />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flexGrow: 1, flexShrink: 1, overflow: 'hidden' },
  disc: {
    position: 'absolute',
    alignSelf: 'center',
    width: DISC,
    height: DISC,
    borderRadius: DISC / 2,
    alignItems: 'center',
    justifyContent: 'center',
    boxShadow: '0px 1px 6px rgba(0, 0, 0, 0.25)',
    pointerEvents: 'none',
  },
});
