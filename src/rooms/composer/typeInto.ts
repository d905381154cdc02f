import type { TextInputChangeEvent } from 'react-native';
import type { RoomComposerModel } from './roomComposerModel';

/** On a phone, the event has the cursor; in a browser, the field has it. */
type Reported =
  | { text: string; selection: { end: number } }
  | (Pick<InputEvent, 'isComposing' | 'inputType'> & { text: string; target: HTMLTextAreaElement });

/** The `onChange` of a room's text field: passes the new text to the composer, and where the cursor stands. */
export const typeInto =
  ({ change }: Pick<RoomComposerModel, 'change'>) =>
  ({ nativeEvent }: TextInputChangeEvent): void => {
    const reported = nativeEvent as unknown as Reported;
    if ('selection' in reported) change(reported.text, { cursor: reported.selection.end });
    else {
      const { text, target, isComposing, inputType } = reported;
      const isUndone = inputType?.startsWith('history');
      change(text, { cursor: target.selectionEnd, isComposing, isUndone });
    }
  };
