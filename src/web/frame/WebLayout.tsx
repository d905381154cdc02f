import { Slot } from 'expo-router';
import { View } from 'react-native';
import { NicknameSetupPrompt } from '@/sign-in/nickname/NicknameSetupPrompt';
import { DialogHost } from '@/ui/DialogHost';
import { ErrorBoundary } from '@/ui/ErrorBoundary';
import { themedStyles } from '@/ui/themedStyles';

/** The outermost frame of a page in a browser. It has no database, and nothing syncs. */
export function WebLayout() {
  const styles = useStyles();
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
