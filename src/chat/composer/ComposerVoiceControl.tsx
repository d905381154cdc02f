import { useTranslation } from 'react-i18next';
import { Pressable, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { withOpacity } from '@/ui/theme/withOpacity';
import { useModelState } from '@/ui/useModel';
import type { VoiceDraft, VoiceMeter, VoicePhase } from '@/voice/dictation/voiceDraftState';
import { levelMeterBars } from './levelMeter';

interface ComposerVoiceControlProps {
  phase: VoicePhase;
  /** Also called while the last words are still on their way. The new recording follows them. */
  onStart(): void;
  onStop(): void;
  /** Whether no recording can be started. A running one can always be stopped. */
  disabled?: boolean;
  /** How loud the person speaks. Only the bars subscribe, so that a new level redraws nothing else. */
  meter: VoiceDraft['meter'];
}

/** The dictation button: a microphone, a level meter while it listens, then "Optimizing". */
export function ComposerVoiceControl(props: ComposerVoiceControlProps) {
  const { phase, disabled } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const start = { disabled, onPress: () => props.onStart(), testID: 'composer-voice' };

  if (phase === 'listening') {
    return (
      <AccessibleButton
        accessibilityLabel={t('stop')}
        onPress={() => props.onStop()}
        style={styles.meter}
        testID="composer-voice-meter"
      >
        <LevelBars meter={props.meter} />
      </AccessibleButton>
    );
  }
  if (phase === 'refining') {
    return (
      <Pressable
        {...start}
        role="button"
        accessibilityLabel={t('voice_optimizing_continue')}
        aria-busy
        style={[styles.button, styles.refining]}
      >
        <Text step="metadata" tone={disabled ? 'tertiary' : 'brand'} numberOfLines={1}>
          {t('voice_optimizing_inline')}
        </Text>
      </Pressable>
    );
  }
  const microphone = { ...start, accessibilityLabel: t('voice_input') };
  const failed = phase === 'error';
  const restingTone = disabled ? 'tertiary' : 'secondary';
  return (
    <AccessibleButton {...microphone} style={[styles.button, failed && styles.failed]}>
      <Icon name="mic-outline" size={20} tone={failed ? 'error' : restingTone} />
    </AccessibleButton>
  );
}

const levelOf = ({ meterLevel }: VoiceMeter) => meterLevel;

function LevelBars({ meter }: Pick<ComposerVoiceControlProps, 'meter'>) {
  const styles = useStyles();
  return levelMeterBars(useModelState(meter, levelOf)).map(({ weight, ...bar }) => (
    <View key={weight} style={[styles.bar, bar]} />
  ));
}

const useStyles = themedStyles((colors) => ({
  button: {
    minWidth: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 20,
    borderColor: 'transparent',
    backgroundColor: colors.surfaceHover,
  },
  refining: { paddingHorizontal: 12, backgroundColor: colors.brandLight },
  failed: {
    borderColor: withOpacity(colors.error, 0.4),
    backgroundColor: withOpacity(colors.error, 0.1),
  },
  meter: {
    width: 104,
    height: 44,
    // The meter is higher than the button that it replaces. With these margins, the card keeps its height.
    marginVertical: -2,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
  },
  bar: { width: 4, borderRadius: 2, backgroundColor: colors.brand },
}));
