/*
 * Shows the chosen model and, if there is one, the reasoning effort as two small buttons. It holds
 * no state: labels and flags come from the caller, and presses go back through `open` and `cycle`.
 * Both buttons share `ChoiceButton`, which draws the chevron and the pressed, open and fixed
 * looks.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { HeadEllipsisText } from '@/ui/text/HeadEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { ReasoningEffortChoice } from './reasoningEffortChoice';

interface ModelControl {
  /**
   * If it is empty, the button shows a general word for "model" instead.
   */
  label: string;
  /** Whether the model can be changed. If not, the button only shows the model's name. */
  canOpen: boolean;
  /** Whether the list of models is open. */
  isOpen: boolean;
  /** Whether a change is being saved. */
  busy: boolean;
  open(): void;
}

interface ComposerToolbarProps {
  model: ModelControl;
  /**
   * Without it, only the model button is drawn.
   */
  effort?: ReasoningEffortChoice;
}

/** The left end of the composer's toolbar: model and reasoning effort. */
export function ComposerToolbar({ model, effort }: ComposerToolbarProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <>
      <ChoiceButton
        accessibilityLabel={t('model_selector_title')}
        accessibilityHint={model.label}
        onPress={() => model.open()}
        disabled={model.busy || !model.canOpen}
        selected={model.isOpen}
        fixed={!model.canOpen}
        maxWidth={132}
        testID="composer-model"
      >
        <HeadEllipsisText
          step="metadata"
          tone={model.isOpen ? 'brand' : 'secondary'}
          style={styles.label}
        >
          {model.label || t('model')}
        </HeadEllipsisText>
      </ChoiceButton>
      {effort && (
        // In a narrow toolbar only the model's name is cut.
        <View style={styles.whole}>
          <ChoiceButton
            accessibilityLabel={t('reasoning_effort')}
            accessibilityHint={effort.label}
            onPress={effort.cycle}
            maxWidth={96}
            testID="composer-effort"
          >
            <Text step="metadata" tone="secondary" numberOfLines={1} style={styles.label}>
              {effort.label}
            </Text>
          </ChoiceButton>
        </View>
      )}
    </>
  );
}

interface ChoiceButtonProps {
  accessibilityLabel: string;
  /** What is chosen now. */
  accessibilityHint: string;
  onPress(): void;
  disabled?: boolean;
  /**
   * Whether the button's list is open. Leave it undefined for a button that opens no list, as for
   * the effort, so that screen readers don't hear of something to expand.
   */
  selected?: boolean;
  /** Whether there is nothing to choose. */
  fixed?: boolean;
  maxWidth: number;
  testID: string;
  children: ReactNode;
}

/**
 * `fixed` changes only the look: it dims the button and drops the chevron. To block presses, the
 * caller must pass `disabled` too. The model button does both if the model can't be changed, but
 * while a change is being saved it is only disabled and keeps its chevron.
 */
function ChoiceButton({ fixed, children, ...props }: ChoiceButtonProps) {
  // These two only shape the button here. The rest goes to `AccessibleButton` as it is.
  const { selected, maxWidth, ...button } = props;
  const styles = useStyles();
  return (
    <AccessibleButton
      {...button}
      aria-expanded={selected}
      hitSlop={{ top: 5, bottom: 5 }}
      style={({ pressed }) => [
        styles.choice,
        { maxWidth },
        pressed && styles.pressed,
        selected && styles.selected,
        fixed && styles.fixed,
      ]}
    >
      {children}
      {!fixed && <Icon name="chevron-down" size={12} tone={selected ? 'brand' : 'tertiary'} />}
    </AccessibleButton>
  );
}

/**
 * The buttons are 34 points high, and the hit slop adds 5 above and 5 below, which makes 44 to
 * touch. `selected` comes after `pressed` in the style list, so an open button keeps its colour
 * during a press.
 */
const useStyles = themedStyles((colors) => ({
  choice: {
    minHeight: 34,
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 3,
    paddingHorizontal: 4,
    borderRadius: 17,
  },
  whole: { flexShrink: 0 },
  label: { flexShrink: 1, fontWeight: '500' },
  pressed: { backgroundColor: colors.surfaceHover },
  selected: { backgroundColor: colors.brandLight },
  fixed: { opacity: 0.72 },
}));
