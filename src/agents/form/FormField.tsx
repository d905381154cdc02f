import { createContext, useContext, useRef } from 'react';
import type { TextInput } from 'react-native';
import { Field, type FieldProps } from '@/ui/input/Field';

/** Hears which field of the form has the focus; null when none has. Again when it grows. */
export const FieldFocus = createContext<(field: TextInput | null) => void>(() => {});

/** A field that the page around it keeps above the keyboard. */
export function FormField(field: Omit<FieldProps, 'ref'>) {
  const input = useRef<TextInput>(null);
  const onFieldFocus = useContext(FieldFocus);
  return (
    <Field
      {...field}
      ref={input}
      onLayout={() => input.current?.isFocused() && onFieldFocus(input.current)}
      onFocus={(event) => {
        onFieldFocus(input.current);
        field.onFocus?.(event);
      }}
      onBlur={(event) => {
        onFieldFocus(null);
        field.onBlur?.(event);
      }}
    />
  );
}
