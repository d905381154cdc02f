import { type ReactNode, useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { FieldDialog } from '@/ui/modal/FieldDialog';

interface Question {
  message: string;
  text: string;
  answer(text: string | null): void;
}

/** Returns a dialog, which the caller has to draw, and the function that opens it. */
export function usePrompt() {
  const { t } = useTranslation();
  const [question, setQuestion] = useState<Question | null>(null);
  const prompt = useCallback(
    (message: string, text: string) =>
      new Promise<string | null>((answer) => setQuestion({ message, text, answer })),
    [],
  );

  const leave = (answer: string | null) => {
    setQuestion(null);
    question?.answer(answer);
  };
  const dialog: ReactNode = question && (
    <FieldDialog
      visible
      title={question.message}
      value={question.text}
      onChangeText={(text) => setQuestion({ ...question, text })}
      field={{ autoCapitalize: 'none', autoCorrect: false }}
      confirmLabel={t('confirm')}
      confirmDisabled={!question.text.trim()}
      onConfirm={() => leave(question.text)}
      onCancel={() => leave(null)}
      testID="file-rename"
    />
  );
  return [dialog, prompt] as const;
}
