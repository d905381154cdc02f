import type { ReactNode } from 'react';
import { View } from 'react-native';
import { RequiredMark } from '@/ui/input/RequiredMark';
import { Text } from '@/ui/Text';

interface Props {
  label: string;
  /** The control says so to screen readers, too. */
  required?: boolean;
  children: ReactNode;
}

/** A control that names itself to screen readers, under the same words for everybody else. */
export function DesktopLabelled({ label, required, children }: Props) {
  return (
    <View style={{ gap: 8 }}>
      <Text aria-hidden step="desktop.sectionTitle" tone="secondary">
        {label}
        {required && <RequiredMark />}
      </Text>
      {children}
    </View>
  );
}
