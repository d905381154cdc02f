import { type ComponentType, useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { LoadState } from '@/ui/status/LoadState';
import { loadTexts, webLanguage } from '@/web/frame/webTexts';

/**
 * A page whose code is loaded when it opens. Unlike with React's `lazy`, a failed load can be
 * retried.
 */
export function lazyPage<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let loaded: ComponentType<Props> | undefined;

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, not while drawing
  return function LazyPage(props: Props) {
    const { t } = useTranslation();
    const [Page, setPage] = useState(() => loaded);
    const [failed, setFailed] = useState(false);

    const fetchPage = useCallback(() => {
      setFailed(false);
      Promise.all([load(), loadTexts(webLanguage())]).then(
        ([page]) => {
          loaded = page;
          setPage(() => page);
        },
        (error) => {
          console.warn('[web] a page did not load', error);
          setFailed(true);
        },
      );
    }, []);
    useEffect(() => {
      if (!loaded) fetchPage();
    }, [fetchPage]);

    if (Page) return <Page {...props} />;
    return failed ? (
      <LoadState state="failed" text={t('room_browser_load_failed')} onRetry={fetchPage} />
    ) : (
      <LoadState state="loading" />
    );
  };
}
