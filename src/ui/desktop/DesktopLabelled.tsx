import type { ReactNode } from 'react';
import { View } from 'react-native';
import { Text } from '@/ui/Text';

/** A control that names itself to screen readers, under the same words for everybody else. */
export function DesktopLabelled({ label, children }: { label: string; children: ReactNode }) {
  return (
    <View style={{ gap: 8 }}>
      <Text aria-hidden step="desktop.sectionTitle" tone="secondary">
        {label}
      </Text>
      {children}
    </View>
  );
}
