import { Redirect, useLocalSearchParams } from 'expo-router';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useAuthStore } from '@/service/authStore';
import { readNotificationTarget } from '@/shell/push/notificationTarget';
import { openNotification } from '@/shell/push/openNotification';
import { useTheme } from '@/ui/theme';

/** An address that does what opening a notification with the same ids does. */
export function NativeNotificationOpenScreen() {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const { roomId, sessionId } = readNotificationTarget(useLocalSearchParams());
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);

  useEffect(() => {
    let shown = true;
    void openNotification({ roomId, sessionId }, () => shown);
    return () => {
      shown = false;
    };
  }, [roomId, sessionId]);

  if (!isAuthenticated) return <Redirect href="/(auth)/login" />;
  return (
    <View style={[styles.screen, { backgroundColor: colors.bg }]}>
      <ActivityIndicator color={colors.brand} aria-label={t('loading')} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
