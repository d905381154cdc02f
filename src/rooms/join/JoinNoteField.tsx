/*
 * A text field of several lines with a counter below it. The parent holds the text. The field and
 * the counter use the same limit, so they can't disagree.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInputProps, View, type ViewProps } from 'react-native';
import { Field } from '@/ui/input/Field';
import { Text } from '@/ui/Text';
import { JOIN_NOTE_MAX_LENGTH } from './joining';

interface Props extends Pick<ViewProps, 'style'>, Pick<TextInputProps, 'autoFocus'> {
  value: string;
  onChangeText(note: string): void;
  disabled: boolean;
  /**
   * The counter gets the same identifier with "-count" added.
   */
  testID: string;
}

/** The field for a person's reason to join a room that requires approval. */
export function JoinNoteField({ disabled, style, testID, ...field }: Props) {
  const { t } = useTranslation();
  return (
    <View style={style}>
      <Field
        multiline
        label={t('room_invite_message_label')}
        placeholder={t('room_invite_message_placeholder')}
        {...field}
        maxLength={JOIN_NOTE_MAX_LENGTH}
        editable={!disabled}
        testID={testID}
      />
      <Text step="metadata" tone="muted" style={styles.count} testID={`${testID}-count`}>
        {`${field.value.length}/${JOIN_NOTE_MAX_LENGTH}`}
      </Text>
    </View>
  );
}

/**
 * Digits of equal width keep the counter from shifting while the person types. It counts UTF-16
 * units, so "🎉" adds 2.
 */
const styles = StyleSheet.create({
  count: { alignSelf: 'flex-end', fontVariant: ['tabular-nums'] },
});
