import type { ReactNode, Ref } from 'react';
import { ScrollView, type ScrollViewProps, type StyleProp, type ViewStyle } from 'react-native';
import { AboveKeyboard } from './AboveKeyboard';
import { useFieldInView } from './useFieldInView';

interface Props {
  avoidsKeyboard?: boolean;
  /** If set, the content scrolls. Leave this out if the children contain a list that scrolls by itself. */
  scrollProps?: ScrollViewProps & { ref?: Ref<ScrollView> };
  /** Stays below the content and above the keyboard. */
  footer?: ReactNode;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** The content below the header of a screen or a sheet. The keyboard doesn't cover it. */
export function PageBody({ avoidsKeyboard, scrollProps, footer, style, children }: Props) {
  const fieldInView = useFieldInView(scrollProps?.ref);
  return (
    <AboveKeyboard enabled={avoidsKeyboard} style={style}>
      {scrollProps ? (
        <ScrollView keyboardShouldPersistTaps="handled" {...scrollProps} {...fieldInView}>
          {children}
        </ScrollView>
      ) : (
        children
      )}
      {footer}
    </AboveKeyboard>
  );
}
