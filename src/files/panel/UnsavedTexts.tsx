import { useTranslation } from 'react-i18next';
import { UnsentWords } from '@/chat/notices/UnsentWords';
import type { FileDraft } from '@/storage/documents/fileDrafts';
import { fieldText } from './edit/editedText';

/** Texts that the person has typed into files and may not save any more. They can be selected and copied. */
export function UnsavedTexts({ drafts }: { drafts: readonly FileDraft[] }) {
  const { t } = useTranslation();
  return drafts.map(({ path, name, text }) => (
    <UnsentWords key={path} title={t('file_unsaved_text', { name })} text={fieldText(text)} />
  ));
}
