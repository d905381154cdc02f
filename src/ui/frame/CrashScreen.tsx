import type { ReactNode } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { monospace } from '@/ui/theme/monospace';
import { firstStackLine } from './crashDiagnostics';

export interface CrashScreenProps {
  error: Error | null;
  componentStack?: string | null;
  copied: boolean;
  onCopy: () => void;
  onRetry: () => void;
}

/**
 * Shown after a crash. It uses neither the theme nor the message catalog, because they may be the cause of
 * the crash.
 */
export function CrashScreen({ error, componentStack, copied, onCopy, onRetry }: CrashScreenProps) {
  const stackLine = firstStackLine(error?.stack);
  const where = componentStack?.trim();
  return (
    <ScrollView style={styles.page} contentContainerStyle={styles.content}>
      <Text style={styles.sign} aria-hidden>
        {'\u26A0\uFE0F'}
      </Text>
      <Text role="heading" style={styles.title}>
        Something went wrong
      </Text>
      <Card label="Root cause">
        <Text style={styles.name}>{error?.name || 'Error'}</Text>
        <Text selectable style={styles.message}>
          {error?.message || 'Unknown error'}
        </Text>
        {stackLine ? (
          <Text selectable style={styles.code}>
            {stackLine}
          </Text>
        ) : null}
      </Card>
      {where ? (
        <Card label="Where it happened">
          <Text selectable numberOfLines={8} style={styles.code}>
            {where}
          </Text>
        </Card>
      ) : null}
      <View style={styles.actions}>
        <Action label={copied ? 'Copied' : 'Copy details'} onPress={onCopy} />
        <Action label="Try Again" onPress={onRetry} primary />
      </View>
    </ScrollView>
  );
}

const Card = ({ label, children }: { label: string; children: ReactNode }) => (
  <View style={styles.card}>
    <Text style={styles.label}>{label}</Text>
    {children}
  </View>
);

const Action = ({
  label,
  onPress,
  primary = false,
}: {
  label: string;
  onPress: () => void;
  primary?: boolean;
}) => (
  <Pressable
    role="button"
    onPress={onPress}
    style={({ pressed }) => [styles.action, primary && styles.primary, pressed && styles.pressed]}
  >
    <Text style={[styles.actionText, primary && styles.primaryText]}>{label}</Text>
  </Pressable>
);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: '#ffffff' },
  content: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 24,
    paddingVertical: 48,
    gap: 12,
  },
  sign: { fontSize: 44, lineHeight: 56 },
  title: {
    fontSize: 20,
    lineHeight: 26,
    fontWeight: '600',
    color: '#111111',
    marginBottom: 12,
    textAlign: 'center',
  },
  card: {
    width: '100%',
    maxWidth: 480,
    padding: 16,
    gap: 6,
    borderRadius: 14,
    backgroundColor: '#f5f5f5',
  },
  label: {
    fontSize: 11,
    lineHeight: 16,
    fontWeight: '600',
    letterSpacing: 0.6,
    textTransform: 'uppercase',
    color: '#707070',
  },
  name: { fontSize: 15, lineHeight: 20, fontWeight: '600', color: '#111111' },
  message: { fontSize: 15, lineHeight: 21, color: '#b91c1c' },
  code: {
    ...monospace,
    fontSize: 12,
    lineHeight: 17,
    color: '#444444',
  },
  actions: { width: '100%', maxWidth: 480, flexDirection: 'row', gap: 12, marginTop: 12 },
  action: {
    flex: 1,
    minHeight: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: '#f0f0f0',
  },
  primary: { backgroundColor: '#111111' },
  pressed: { opacity: 0.7 },
  actionText: { fontSize: 15, lineHeight: 20, fontWeight: '600', color: '#111111' },
  primaryText: { color: '#ffffff' },
});
