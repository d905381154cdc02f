import { useTranslation } from 'react-i18next';
import { commandParts } from '@/model/text/commandParts';
import { visibleCommand } from '@/model/text/visibleText';
import { Text, type TextProps } from '@/ui/Text';

const GAPS = { lines: 'approval_gap_lines', blanks: 'approval_gap_blanks' } as const;

/** What a person is asked to allow: each gap is one mark, and what follows stays in sight. */
export function CommandText({ children, ...text }: TextProps & { children: string }) {
  const { t } = useTranslation();
  return (
    <Text {...text}>
      {commandParts(children).map((part, index) =>
        typeof part === 'string' ? (
          visibleCommand(part)
        ) : (
          <Text key={index} tone="warning">
            {`[${t(GAPS[part.kind], { count: part.count })}]`}
          </Text>
        ),
      )}
    </Text>
  );
}
