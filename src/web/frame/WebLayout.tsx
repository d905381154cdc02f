/*
 * Holds the current route, the nickname prompt and the host for dialogs in one error boundary, so
 * an error while drawing any of them is caught here. The four imports without names are there for
 * their side effects and run in this order, the polyfills before the modules imported below them.
 */
import '@/chat-page/page/polyfills';
import '@/platform/doubleClick';
import '@/platform/highContrast';
import '@/platform/undo';
import { Slot } from 'expo-router';
import { View } from 'react-native';
import { NicknameSetupPrompt } from '@/sign-in/nickname/NicknameSetupPrompt';
import { ErrorBoundary } from '@/ui/frame/ErrorBoundary';
import { DialogHost } from '@/ui/modal/DialogHost';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useDeclaredTheme } from '@/ui/theme/useDeclaredTheme';

/** The outermost layout of the browser surface. It opens no database and starts no sync. */
export function WebLayout() {
  const styles = useStyles();
  useDeclaredTheme();
  return (
    <ErrorBoundary>
      <View style={styles.page}>
        <Slot />
        <NicknameSetupPrompt />
        <DialogHost />
      </View>
    </ErrorBoundary>
  );
}

const useStyles = themedStyles((colors) => ({ page: { flex: 1, backgroundColor: colors.bg } }));
