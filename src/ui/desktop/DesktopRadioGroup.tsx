/*
 * Shows a bordered list of options of which one can be chosen, and handles the keyboard as a
 * single Tab stop. The caller owns the chosen value; the group itself remembers only which option
 * has the focus. Both feed one index, which decides where an arrow key starts and which option Tab
 * reaches. A map of the mounted buttons lets the key handler move the focus to the option it has
 * just reported.
 */
import { useRef, useState } from 'react';
import { Pressable, type PressableStateCallbackType, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { desktopControlMetrics } from './desktopTokens';
import { nextChoiceIndex } from './menu/menuRules';

interface DesktopRadioOption<Id extends string> {
  id: Id;
  label: string;
  detail?: string;
}

interface Props<Id extends string> {
  /** For screen readers. The caller shows a visible label. */
  label: string;
  options: readonly DesktopRadioOption<Id>[];
  value: Id | null;
  disabled?: boolean;
  required?: boolean;
  onChange(id: Id): void;
  /** Called when the person presses an option. The arrow keys only call `onChange`. */
  onPick?(): void;
  testID?: string;
}

/** The Tab key focuses the chosen option. The arrow keys choose the next or the previous option. */
export function DesktopRadioGroup<Id extends string>(props: Props<Id>) {
  const { label, options, value, disabled = false, onChange, testID } = props;
  const styles = useStyles();
  const buttons = useRef(new Map<Id, View>());
  /**
   * The option that has the focus. It differs from `value` if the caller has asked the person to confirm the
   * change, and the person has refused.
   */
  const [focusedId, setFocusedId] = useState<Id | null>(null);
  // The focus takes precedence over `value`. With options a, b and c and the value b, moving to c
  // calls `onChange`; if the caller keeps b, the next key still starts from c at index 2. After
  // the focus leaves, the index follows `value` again, so Tab returns to b. It is -1 if nothing is
  // chosen, and then the first option becomes the Tab stop.
  const current = options.findIndex(({ id }) => id === (focusedId ?? value));

  // Sits on the group, which gets the key events that bubble up from the focused option.
  function onKeyDown(event: { key: string; preventDefault(): void }) {
    const next = nextChoiceIndex(event.key, current, options.length);
    if (next === null) return;
    // Comes before the check of `disabled`, so that a key meant for the group doesn't scroll the
    // page even when it can't change anything.
    event.preventDefault();
    const option = options[next];
    if (disabled || !option) return;
    onChange(option.id);
    // Focusing the button runs its `onFocus`, which updates `focusedId`. That doesn't call
    // `onChange` again, so each key reports one change.
    buttons.current.get(option.id)?.focus();
  }

  return (
    <View
      role="radiogroup"
      accessibilityLabel={label}
      aria-disabled={disabled}
      aria-required={props.required}
      style={styles.group}
      testID={testID}
      {...{ onKeyDown }}
    >
      {options.map(({ id, label: name, detail }, index) => (
        <Pressable
          key={id}
          ref={(button) => {
            // React calls this with null when the button unmounts, and also before it attaches the
            // new callback of a later render. The entry is then removed and set again, so the map
            // holds mounted buttons only.
            if (button) buttons.current.set(id, button);
            else buttons.current.delete(id);
          }}
          role="radio"
          aria-checked={id === value}
          accessibilityLabel={name}
          tabIndex={index === Math.max(current, 0) ? 0 : -1}
          disabled={disabled}
          onFocus={() => setFocusedId(id)}
          onBlur={() => setFocusedId(null)}
          onPress={() => {
            // Also runs when the option is already chosen, so the caller can get the current value
            // again. `onPick` follows, when the caller has already heard of the choice.
            onChange(id);
            props.onPick?.();
          }}
          style={({ hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
            styles.option,
            index > 0 && styles.divided,
            hovered && styles.lit,
          ]}
        >
          <View style={styles.words}>
            <Text step="desktop.body" style={disabled && styles.disabled}>
              {visibleSentence(name)}
            </Text>
            {detail ? (
              <Text step="desktop.metadata" tone="secondary">
                {detail}
              </Text>
            ) : null}
          </View>
          {id === value && <Icon name="checkmark" size={16} tone="brand" />}
        </Pressable>
      ))}
    </View>
  );
}

/**
 * The group clips what overflows its rounded corners, so the options draw their focus ring 2
 * inside their edge, where it stays visible.
 */
const useStyles = themedStyles((colors) => ({
  group: {
    borderWidth: 1,
    borderRadius: desktopControlMetrics.radiusControl,
    borderColor: colors.groupedSeparator,
    overflow: 'hidden',
  },
  option: {
    minHeight: desktopControlMetrics.standardControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 7,
    outlineColor: colors.brand,
    outlineOffset: -2,
  },
  divided: { borderTopWidth: 1, borderColor: colors.border },
  lit: { backgroundColor: colors.surfaceHover },
  disabled: { opacity: 0.55 },
  words: { flex: 1, minWidth: 0 },
}));
