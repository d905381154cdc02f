import { StyleSheet, View } from 'react-native';
import Animated, {
  type CSSAnimationKeyframes,
  type CSSAnimationProperties,
} from 'react-native-reanimated';
import { useAppIsActive } from '@/sync/relay/status/useAppIsActive';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { CallBars } from '@/voice/call/CallBars';
import { classOfState, orbColor, type StateClass } from '@/voice/call/callAppearance';

interface Props {
  state: string;
  statusText: string;
  compact: boolean;
  reduceMotionEnabled: boolean;
}

const FULL = { stage: 166, ring: 150, core: 82, bar: 8, gap: 7, heights: 1 };
const COMPACT = { stage: 78, ring: 70, core: 44, bar: 5, gap: 3, heights: 0.78 };

/** States in which nobody hears the person. Only these are also written below the compact orb. */
const UNHEARD = ['connecting', 'reconnecting', 'error'];

const RESTING = { heights: [18, 18, 18, 18, 18], opacities: [0.62, 0.88, 0.62, 0.88, 0.62] };

const LOOKS: Record<StateClass, typeof RESTING & { swingMs?: number }> = {
  speaking: { ...RESTING, heights: [26, 44, 32, 52, 36], swingMs: 740 },
  listening: {
    heights: [24, 30, 36, 30, 24],
    opacities: [0.38, 0.38, 0.9, 0.38, 0.38],
    swingMs: 1100,
  },
  busy: { heights: [18, 30, 42, 30, 18], opacities: [0.42, 0.5, 0.58, 0.66, 0.74] },
  error: RESTING,
  idle: RESTING,
};

const ringSwing = (opacity: number, scale: number) => ({
  from: { opacity: 0.2, transform: [{ scale: 0.96 }] },
  to: { opacity, transform: [{ scale }] },
});
const barSwing = (from: number, to: number) => ({
  from: { transform: [{ scaleY: from }] },
  to: { transform: [{ scaleY: to }] },
});

const LOUD_RING = ringSwing(0.42, 1.16);
const CALM_RING = ringSwing(0.32, 1.08);
const EVEN_BAR = barSwing(1, 0.88);
const ODD_BAR = barSwing(0.78, 1.2);

const disc = (size: number) => ({ width: size, height: size, borderRadius: size / 2 });

export function CallStateOrb({ state, statusText, compact, reduceMotionEnabled }: Props) {
  const color = orbColor(useTheme().colors, state);
  const moves = useAppIsActive() && !reduceMotionEnabled;
  const kind = classOfState(state);
  const { heights, opacities, swingMs = 1450 } = LOOKS[kind];
  const size = compact ? COMPACT : FULL;

  const swing = (animationName: CSSAnimationKeyframes): CSSAnimationProperties | undefined =>
    moves
      ? {
          animationName,
          animationDuration: swingMs,
          animationTimingFunction: 'ease-in-out',
          animationIterationCount: 'infinite',
          animationDirection: 'alternate',
        }
      : undefined;

  return (
    <View
      accessible
      role="status"
      aria-label={statusText}
      style={compact ? styles.compact : styles.full}
      testID="call-orb"
    >
      {/* When the pace changes, the new key lets the animation begin from rest. */}
      <View key={swingMs} style={[styles.centre, disc(size.stage)]}>
        <Animated.View
          style={[
            styles.ring,
            disc(size.ring),
            { borderColor: `${color}55` },
            swing(kind === 'speaking' ? LOUD_RING : CALM_RING),
          ]}
        />
        <View
          style={[
            styles.core,
            disc(size.core),
            { backgroundColor: `${color}14`, borderColor: `${color}34` },
          ]}
        />
        <CallBars
          color={color}
          width={size.bar}
          gap={size.gap}
          bar={(index) => ({
            height: Math.round((heights[index] ?? 0) * size.heights),
            opacity: opacities[index],
            ...swing(index % 2 ? ODD_BAR : EVEN_BAR),
          })}
        />
      </View>
      {(!compact || UNHEARD.includes(state)) && (
        <Text
          step="secondary"
          tone={kind === 'error' ? 'error' : 'secondary'}
          centred
          numberOfLines={6}
          testID="call-status"
        >
          {statusText}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  full: { alignItems: 'center', gap: 16, marginTop: 86, paddingHorizontal: 24 },
  compact: {
    alignItems: 'center',
    gap: 4,
    paddingTop: 3,
    paddingBottom: 12,
    paddingHorizontal: 24,
  },
  centre: { alignItems: 'center', justifyContent: 'center' },
  ring: { position: 'absolute', borderWidth: 1.5, opacity: 0.28 },
  core: { position: 'absolute', borderWidth: 1 },
});
