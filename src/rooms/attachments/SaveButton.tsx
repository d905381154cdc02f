import { useTranslation } from 'react-i18next';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { secondarySurface } from '@/ui/theme/secondarySurface';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  name: string;
  saving: boolean;
  onPress: () => void;
}

export function SaveButton({ name, saving, onPress }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <AccessibleButton
      accessibilityLabel={t('spaces_attachment_download', { name })}
      busy={saving}
      hitSlop={6}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
      testID="room-attachment-save"
    >
      {saving ? <Spinner aria-hidden /> : <Icon name="download-outline" size={18} />}
    </AccessibleButton>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 17,
    ...secondarySurface(colors),
  },
  pressed: { opacity: 0.5 },
}));
