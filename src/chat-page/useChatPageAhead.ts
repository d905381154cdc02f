import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { chatDocument } from '@/chat-page/chatDocument';
import { preparePage } from '@/platform/webFrame';
import { useTheme } from '@/ui/theme/theme';

/** Prepares the page of the next conversation before the person opens one. */
export function useChatPageAhead(desktop?: boolean): void {
  const { t } = useTranslation();
  const { isDark, colors } = useTheme();
  useEffect(
    () => preparePage(() => chatDocument(t, { isDark, colors }, desktop)),
    [t, isDark, colors, desktop],
  );
}
