import type { ReactNode, RefObject } from 'react';
import {
  Pressable,
  type PressableStateCallbackType,
  useWindowDimensions,
  type View,
} from 'react-native';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { focusRing } from '@/ui/desktop/focusRing';
import { DesktopMenuCard } from '@/ui/desktop/menu/DesktopMenu';
import { desktopListMenuPosition } from '@/ui/desktop/menu/menuRules';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  label: string;
  /** The button beside which the menu opens. */
  buttonRef: RefObject<View | null>;
  width: number;
  estimatedHeight: number;
  /** `press` is the click beside the menu, if such a click has closed the menu. */
  onClose(press?: MouseEvent): void;
  children: ReactNode;
  testID: string;
}

/** A menu of choices beside its button. */
export function DesktopContextPopover({ buttonRef, estimatedHeight, ...props }: Props) {
  const width = Math.max(1, Math.min(props.width, useWindowDimensions().width - 16));
  return (
    <DesktopMenuCard
      label={props.label}
      estimatedSize={{ width, height: estimatedHeight }}
      place={(viewport, menu) => {
        const button = buttonRef.current as unknown as HTMLElement | null;
        const anchor = button?.getBoundingClientRect() ?? { x: 8, y: 8, width: 0, height: 0 };
        return desktopListMenuPosition(anchor, viewport, menu);
      }}
      style={{ width }}
      onClose={props.onClose}
      testID={props.testID}
    >
      {props.children}
    </DesktopMenuCard>
  );
}

interface RowProps {
  label: string;
  description?: string | null;
  selected: boolean;
  disabled?: boolean;
  onPress(): void;
  testID?: string;
}

export function MenuRow({ label, description, selected, disabled = false, ...row }: RowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...row}
      role={'menuitemradio' as 'radio'}
      aria-checked={selected}
      disabled={disabled}
      style={(state: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.row,
        (selected || state.hovered) && styles.highlighted,
        focusRing(state, colors.brand),
      ]}
    >
      <Text step="desktop.control" numberOfLines={1} style={disabled && styles.disabled}>
        {label}
      </Text>
      {description ? (
        <Text step="desktop.metadata" tone="secondary" numberOfLines={1}>
          {description}
        </Text>
      ) : null}
      {selected && <Icon name="checkmark" size={16} tone="brand" style={styles.mark} />}
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: desktopControlMetrics.standardControlHeight,
    justifyContent: 'center',
    paddingVertical: 6,
    paddingLeft: 10,
    paddingRight: 34,
    borderRadius: desktopControlMetrics.radiusSmall,
    // The focus ring is inside the row. Outside, the scrolling list would cut it off.
    outlineOffset: -2,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  disabled: { opacity: 0.5 },
  mark: { position: 'absolute', right: 10 },
}));
