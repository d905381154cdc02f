import { useTranslation } from 'react-i18next';
import { labelOnPhone } from '@/platform/screenReader';
import { Text, type TextProps } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';

interface Props extends Pick<TextProps, 'aria-hidden'> {
  children: string;
  /** Marks a field that has to be filled in, in a form that also has optional fields. */
  required?: boolean;
}

/** The label above a field or a group of choices. `Field` already contains one. */
export function FieldLabel({ children: label, required, ...text }: Props) {
  const { t } = useTranslation();
  return (
    <Text
      {...text}
      {...labelOnPhone(required ? `${label}, ${t('field_required')}` : undefined)}
      step={metrics.section.title}
      tone="secondary"
      style={metrics.field.label}
    >
      {label}
      {required && (
        <Text aria-hidden tone="error">
          {' *'}
        </Text>
      )}
    </Text>
  );
}
