import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Logo } from '@/ui/picture/Logo';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

export function Brand() {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <View aria-hidden style={styles.tile}>
        <Logo size={26} />
      </View>
      <Text step="navigationTitle">{t('app_name')}</Text>
    </View>
  );
}

const useStyles = themedStyles((colors, isDark) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  tile: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 13,
    borderColor: colors.border,
    backgroundColor: isDark ? colors.surface : colors.bg,
    boxShadow: '0px 4px 14px rgba(79, 70, 229, 0.14)',
  },
}));
