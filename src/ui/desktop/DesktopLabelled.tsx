import type { ReactNode } from 'react';
import { View } from 'react-native';
import { FieldLabel } from '@/ui/input/FieldLabel';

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
      <FieldLabel aria-hidden required={required}>
        {label}
      </FieldLabel>
      {children}
    </View>
  );
}
