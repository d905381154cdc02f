import type { ReactNode, Ref } from 'react';
import { ScrollView, type ScrollViewProps, type StyleProp, type ViewStyle } from 'react-native';
import { os } from '@/platform/os';
import { AboveKeyboard } from './AboveKeyboard';

interface Props {
  avoidsKeyboard?: boolean;
  /** Left out around a list that scrolls by itself. */
  scrollProps?: ScrollViewProps & { ref?: Ref<ScrollView> };
  /** Stays below the content and above the keyboard. */
  footer?: ReactNode;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** What stands below the header of a screen or a sheet, clear of the keyboard. */
export function PageBody({ avoidsKeyboard = true, scrollProps, footer, style, children }: Props) {
  // An iPhone scrolls to the field only in a list that makes the room itself.
  const listMakesRoom = os === 'ios' && !!scrollProps && !footer;
  return (
    <AboveKeyboard enabled={avoidsKeyboard && !listMakesRoom} style={style}>
      {scrollProps ? (
        <ScrollView
          keyboardShouldPersistTaps="handled"
          automaticallyAdjustKeyboardInsets={avoidsKeyboard && listMakesRoom}
          {...scrollProps}
        >
          {children}
        </ScrollView>
      ) : (
        children
      )}
      {footer}
    </AboveKeyboard>
  );
}
