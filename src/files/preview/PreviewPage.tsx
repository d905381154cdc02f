import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { LockedFrame } from '@/platform/lockedFrame';
import type { LockedFrameProps } from '@/platform/lockedFrame/types';
import { PreviewNote } from './PreviewNote';

interface Props extends Omit<LockedFrameProps, 'html' | 'onError'> {
  /** Creates the page's HTML. If this function changes, a new page is created. */
  makePage: () => string | Promise<string>;
  /** Shown if the page fails. By default, a note says that such files can't be previewed. */
  failure?: ReactNode;
}

/**
 * Creates a page and shows it in a locked frame. A spinner is shown until the page exists. The page stays visible until
 * its next version exists.
 */
export function PreviewPage({ makePage, failure, ...frame }: Props) {
  const { t } = useTranslation();
  const [html, setHtml] = useState<string | null>();

  useEffect(() => {
    let isWanted = true;
    Promise.resolve()
      .then(makePage)
      .catch(() => null)
      .then((html) => isWanted && setHtml(html));
    return () => {
      isWanted = false;
    };
  }, [makePage]);

  if (html === undefined) return <PreviewNote />;
  if (html === null) return failure ?? <PreviewNote text={t('preview_not_supported')} failed />;
  return <LockedFrame {...frame} html={html} onError={() => setHtml(null)} />;
}
