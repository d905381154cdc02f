import type { ReactNode } from 'react';
import { View } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { themedStyles } from '@/ui/theme/themedStyles';

/** The body of a screen for an invitation: an icon, with the text and buttons below it. */
export function InvitationBody({ icon, children }: { icon: IconName; children: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.body}>
      <View style={styles.mark}>
        <Icon name={icon} size={34} tone="brand" />
      </View>
      {children}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  body: {
    flexGrow: 1,
    width: '100%',
    maxWidth: 480,
    alignSelf: 'center',
    justifyContent: 'center',
    gap: 24,
    padding: 24,
    paddingBottom: 72,
  },
  mark: {
    width: 72,
    height: 72,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    backgroundColor: colors.brandLight,
  },
}));
