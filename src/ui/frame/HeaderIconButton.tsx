import { StyleSheet } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { surface } from '@/platform/surface';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { Icon, type IconName } from '@/ui/Icon';
import { useTooltip } from '@/ui/input/useTooltip';
import { ActionIcon, type ActionIconName } from '@/ui/picture/ActionIcon';
import { useTheme } from '@/ui/theme/theme';
import { markColor } from '@/ui/theme/tones';

export interface HeaderIconButtonProps {
  icon: IconName;
  /** Read out in place of the icon. */
  label: string;
  onPress?: () => void;
  onLongPress?: () => void;
  accessibilityHint?: string;
  iconSize?: number;
  destructive?: boolean;
  disabled?: boolean;
  testID?: string;
}

const actionIcons: Partial<Record<IconName, ActionIconName>> = {
  add: 'add',
  'ellipsis-horizontal': 'more',
};

export function HeaderIconButton(props: HeaderIconButtonProps) {
  if (surface !== 'desktop') return <PhoneIconButton {...props} />;
  const { icon, label, onPress, disabled, testID } = props;
  return (
    <DesktopIconButton
      icon={icon}
      label={label}
      tone={props.destructive ? 'error' : undefined}
      disabled={disabled}
      onPress={onPress}
      testID={testID}
    />
  );
}

function PhoneIconButton({
  icon,
  label,
  onPress,
  onLongPress,
  accessibilityHint,
  iconSize = 24,
  destructive = false,
  disabled,
  testID,
}: HeaderIconButtonProps) {
  const { colors } = useTheme();
  const tone = destructive ? 'error' : 'primary';
  const actionIcon = actionIcons[icon];
  const button = useTooltip(label);
  return (
    <Pressable
      ref={button}
      role="button"
      accessibilityLabel={label}
      accessibilityHint={accessibilityHint}
      disabled={disabled}
      onPress={onPress}
      onLongPress={onLongPress}
      testID={testID}
      style={({ pressed }) => [styles.button, (pressed || disabled) && styles.dimmed]}
    >
      {actionIcon ? (
        <ActionIcon name={actionIcon} size={iconSize} color={markColor(colors, tone)} />
      ) : (
        <Icon name={icon} size={iconSize} tone={tone} />
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  dimmed: { opacity: 0.4 },
});
