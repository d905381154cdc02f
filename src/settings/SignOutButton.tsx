/*
 * Shows a button that signs the person out after a confirmation. The press itself only opens the
 * question.
 */
import { useTranslation } from 'react-i18next';
import { alert } from '@/platform/dialogs';
import { signOut } from '@/settings/signOut';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/themedStyles';

export function SignOutButton() {
  const { t } = useTranslation();
  const styles = useStyles();

  // The question has a title but no text, so `undefined` holds the place of the message. The
  // cancel button has no handler, so choosing it changes nothing.
  const askFirst = () =>
    alert(t('logout'), undefined, [
      { text: t('cancel'), style: 'cancel' },
      { text: t('logout'), style: 'destructive', onPress: signOut },
    ]);

  return (
    <AccessibleButton
      onPress={askFirst}
      testID="logout"
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Text step="compactAction" tone="error">
        {t('logout')}
      </Text>
    </AccessibleButton>
  );
}

/**
 * `minHeight` rather than a fixed height lets the button grow with larger text.
 */
const useStyles = themedStyles((colors) => ({
  button: {
    minHeight: 48,
    marginTop: 24,
    paddingHorizontal: 32,
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 12,
    borderColor: colors.groupedSeparator,
  },
  pressed: { backgroundColor: colors.surfaceHover },
}));
