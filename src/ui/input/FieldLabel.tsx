import { useTranslation } from 'react-i18next';
import { labelOnPhone } from '@/platform/screenReader';
import { Text, type TextProps } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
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
      step={metrics.section.title}
      tone="secondary"
      style={metrics.field.label}
    >
      {label}
      {required && <RequiredMark />}
    </Text>
  );
}
