import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** Shown while no room is open. The sidebar lists the rooms. */
export function DesktopSpacesScreen() {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View style={styles.page} testID="desktop-spaces-root">
      <Icon name="people-outline" size={42} tone="tertiary" />
      <Text role="heading" step="desktop.pageTitle" centred>
        {t('spaces_select_title')}
      </Text>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    padding: 32,
    backgroundColor: colors.bg,
  },
}));
