import { type ComponentType, useEffect, useReducer, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { reloadPage } from '@/platform/browserPage';
import { isModalOpen } from '@/platform/modal/focusLayers';
import { withDeadline } from '@/service/http/requestDeadline';
import { LoadState } from '@/ui/status/LoadState';
import { loadTexts, webLanguage } from '@/web/frame/webTexts';

/** Whether the server of this page answers. */
const isServerUp = (): Promise<boolean> =>
  withDeadline(5000, null, (signal) => fetch('', { cache: 'no-store', signal })).then(
    ({ ok }) => ok,
    () => false,
  );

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
    const [retries, retry] = useReducer((count: number) => count + 1, 0);

    useEffect(() => {
      if (Page) return;
      let isShown = true;
      setFailed(false);
      Promise.all([load(), loadTexts(webLanguage())]).then(
        ([page]) => {
          loaded = page;
          setPage(() => page);
        },
        async (error) => {
          console.warn('[web] a page did not load', error);
          // The server may have a new version of the app, without the scripts of this one. Then only a reload
          // helps. Below a dialog there may be typed text, which a reload would delete.
          const isOutdated = retries > 0 && (await isServerUp());
          if (isOutdated && isShown && !isModalOpen()) reloadPage();
          else setFailed(true);
        },
      );
      return () => {
        isShown = false;
      };
    }, [Page, retries]);

    if (Page) return <Page {...props} />;
    return failed ? (
      <LoadState state="failed" text={t('room_browser_load_failed')} onRetry={retry} />
    ) : (
      <LoadState state="loading" />
    );
  };
}
