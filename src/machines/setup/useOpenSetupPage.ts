import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { openUrl } from '@/platform/openUrl';

/** `failure` is the text to show if the page could not be opened. Otherwise it is empty. */
export function useOpenSetupPage(url: string): [failure: string, open: () => void] {
  const { t } = useTranslation();
  const [hasFailed, setHasFailed] = useState(false);
  const open = () => {
    setHasFailed(false);
    openUrl(url).catch(() => setHasFailed(true));
  };
  return [hasFailed ? t('setup_open_failed') : '', open];
}
