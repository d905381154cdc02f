import { useRouter, useSegments } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { Animated, Pressable, StyleSheet, useWindowDimensions, View } from 'react-native';
import Reanimated, { type CSSAnimationProperties } from 'react-native-reanimated';
import { useAppIsActive } from '@/sync/relay/status/useAppIsActive';
import type { AboveModalsProps } from '@/ui/modal/AppModal';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { CallBars } from '@/voice/call/CallBars';
import { bubbleColor, shownState } from '@/voice/call/callAppearance';
import { METER_INTERVAL_MS } from '@/voice/call/levelMeter';
import { useVoiceChiefController } from '@/voice/call/useVoiceChiefController';
import type { VoiceChiefCall } from '@/voice/call/voiceChiefCall';
import { getVoiceChiefOverlaySize } from './overlayGeometry';
import { useBubbleDrag } from './useBubbleDrag';

type Props = Partial<AboveModalsProps>;

const CALL_SCREEN = '/(main)/voice-chief';

/** The bubble of a minimised call. It shows that the call goes on, and a press opens the call's screen. */
export function VoiceChiefFloatingHost({ closeModal }: Props) {
  const { call, mode } = useModelState(useVoiceChiefController());
  // On a modal, the bubble is shown for every call, because the modal hides the call's own screen.
  return call && (mode === 'floating' || closeModal) ? (
    <Bubble call={call} closeModal={closeModal} />
  ) : null;
}

function Bubble({ call, closeModal }: Props & { call: VoiceChiefCall }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const router = useRouter();
  const isInFrame = useSegments()[0] === '(main)';
  const window = useWindowDimensions();
  const isActive = useAppIsActive();
  const color = bubbleColor(useTheme().colors, useModelState(call, shownState));
  const controller = useVoiceChiefController();
  const { position, panHandlers, isDragged } = useBubbleDrag(
    window,
    useModelState(controller).floatingPosition,
    controller.setFloatingPosition,
  );

  function press() {
    if (isDragged.current) return;
    closeModal?.();
    // This only opens the call's screen. The bubble stays until the screen is in front and restores the call.
    if (isInFrame) router.navigate(CALL_SCREEN);
    // From a route outside "(main)", `navigate` would open all of "(main)" a second time, on top of the
    // first.
    else router.dismissTo(CALL_SCREEN);
  }

  return (
    <Animated.View
      {...panHandlers}
      style={[
        styles.place,
        getVoiceChiefOverlaySize(window),
        { transform: position.getTranslateTransform() },
      ]}
      testID="call-bubble"
    >
      <Pressable
        role="button"
        accessibilityLabel={t('voice_chief_floating_restore')}
        onPress={press}
        style={styles.button}
      >
        <Reanimated.View style={[styles.circle, isActive && pulse]}>
          <View style={[styles.ring, { backgroundColor: `${color}14`, borderColor: `${color}44` }]}>
            <LevelBars call={call} color={color} rests={!isActive} />
          </View>
        </Reanimated.View>
      </Pressable>
    </Animated.View>
  );
}

/** How much each bar grows with the loudness. */
const WEIGHTS = [0.42, 0.78, 1, 0.72, 0.48];

function LevelBars(props: { call: VoiceChiefCall; color: string; rests: boolean }) {
  const { meterLevel } = useModelState(props.call.meter);
  const level = props.rests ? 0.18 : Math.max(0.08, meterLevel);
  return (
    <CallBars
      color={props.color}
      width={5}
      gap={4}
      bar={(index) => ({
        height: (1 - level) * (12 + 1.5 * index) + level * (16 + 26 * (WEIGHTS[index] ?? 0)),
        opacity: index === 2 ? 0.96 : 0.7,
        transitionProperty: 'height',
        transitionDuration: METER_INTERVAL_MS,
      })}
    />
  );
}

const AT_REST = { transform: [{ translateY: 0 }, { scale: 1 }] };

/** The bubble rises for 520 ms and sinks for 620. */
const pulse: CSSAnimationProperties = {
  animationName: {
    from: AT_REST,
    '45.6%': { transform: [{ translateY: -2 }, { scale: 1.045 }] },
    to: AT_REST,
  },
  animationDuration: 1140,
  animationTimingFunction: 'ease-in-out',
  animationIterationCount: 'infinite',
};

const useStyles = themedStyles((colors) => ({
  place: { position: 'absolute', top: 0, left: 0, zIndex: 1000, userSelect: 'none' },
  button: { flex: 1, borderRadius: 36 },
  circle: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 36,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surface,
    boxShadow: '0px 6px 20px rgba(0, 0, 0, 0.16)',
  },
  ring: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 28,
    borderWidth: 1,
  },
}));
