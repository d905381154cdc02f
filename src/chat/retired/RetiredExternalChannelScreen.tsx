import { router } from 'expo-router';
import { StyleSheet } from 'react-native';
import { Screen } from '@/ui/frame/Screen';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { Text } from '@/ui/Text';

/**
 * Shown for old links to connections with other chat services. The texts are not translated, because these
 * connections were offered in Chinese only.
 */
export function RetiredExternalChannelScreen() {
  return (
    <Screen scrolls testID="retired-external-channel" contentStyle={styles.page}>
      <Card style={styles.card}>
        <Text role="heading" step="sectionTitle">
          外部连接能力已退役
        </Text>
        <Text step="secondary" tone="secondary">
          {
            '微信、企业微信和飞书连接已从Vantorel主产品移除。请使用Vantorel原生对话与 Room；独立 Connector 未来只通过公开 Agent Protocol 接入。'
          }
        </Text>
        <Button
          label="返回Vantorel"
          onPress={() => router.replace('/(main)')}
          style={styles.button}
        />
      </Card>
    </Screen>
  );
}

const styles = StyleSheet.create({
  page: { alignItems: 'center', justifyContent: 'center', padding: 24 },
  card: { width: '100%', maxWidth: 560, gap: 12, padding: 24, borderRadius: 20 },
  button: { marginTop: 8 },
});
