import type { ReactNode } from 'react';
import { View } from 'react-native';
import { FieldLabel } from '@/ui/input/FieldLabel';

interface Props {
  label: string;
  /** Marks the visible label. For screen readers, the control itself has to say that it is required. */
  required?: boolean;
  children: ReactNode;
}

/** A visible label above a control that already has the same name for screen readers. */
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
