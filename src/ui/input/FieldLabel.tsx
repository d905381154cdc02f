import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { labelOnPhone } from '@/platform/screenReader';
import { Text, type TextProps } from '@/ui/Text';
import { RequiredMark } from './RequiredMark';

interface Props extends Pick<TextProps, 'aria-hidden'> {
  children: string;
  /** The form can't be sent without it, unlike others of its fields. */
  required?: boolean;
}

/** The label over a group of choices. A `Field` brings its own. */
export function FieldLabel({ children: label, required, ...text }: Props) {
  const { t } = useTranslation();
  return (
    <Text
      {...text}
      {...labelOnPhone(required ? `${label}, ${t('field_required')}` : undefined)}
      step="metadata"
      tone="secondary"
      style={styles.label}
    >
      {label}
      {required && <RequiredMark />}
    </Text>
  );
}

const styles = StyleSheet.create({ label: { fontWeight: '500', paddingLeft: 2 } });
