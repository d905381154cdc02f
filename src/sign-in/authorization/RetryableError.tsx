/*
 * Puts an error text above a retry button. The same `onRetry` also goes to `useReloadOnline`, so
 * the button isn't the only thing that holds it, and it takes no arguments from either.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/ui/input/Button';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { useReloadOnline } from '@/ui/status/useReloadOnline';

export function RetryableError({ text, onRetry }: { text: string; onRetry: () => void }) {
  const { t } = useTranslation();
  useReloadOnline(onRetry);
  return (
    <View style={styles.block}>
      <ErrorLine centred text={text} />
      <Button pill tone="secondary" icon="refresh" label={t('retry')} onPress={onRetry} />
    </View>
  );
}

const styles = StyleSheet.create({ block: { gap: 16 } });
