import type { ReactNode } from 'react';
import { View, type ViewProps } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { Tone } from '@/ui/theme/tones';

interface Props extends Pick<ViewProps, 'role' | 'style' | 'testID'> {
  icon: IconName;
  iconTone?: Tone;
  title?: string;
  text: string;
  /** Buttons with which the person can go on. */
  children?: ReactNode;
}

/** Fills an area that has no content, and says why. */
export function Notice({ icon, iconTone = 'secondary', title, text, children, ...view }: Props) {
  const styles = useStyles();
  return (
    <View {...view} style={[styles.notice, view.style]}>
      <View style={styles.mark}>
        <Icon name={icon} size={28} tone={iconTone} />
      </View>
      {title ? (
        <Text role="heading" step="sectionTitle" centred>
          {title}
        </Text>
      ) : null}
      <Text step="secondary" tone="secondary" centred style={styles.text}>
        {text}
      </Text>
      {children}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  notice: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 32 },
  mark: {
    width: 64,
    height: 64,
    borderRadius: 32,
    marginBottom: 8,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.avatarGroupBg,
  },
  text: { maxWidth: 360 },
}));
