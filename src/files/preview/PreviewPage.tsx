import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { LockedFrame } from '@/platform/lockedFrame';
import type { LockedFrameProps } from '@/platform/lockedFrame/types';
import { PreviewNote } from './PreviewNote';

interface Props extends Omit<LockedFrameProps, 'html' | 'onError'> {
  /** If the function changes, it creates a new page. */
  makePage: () => string | Promise<string>;
  /** Shown in place of the note that files of this type can't be previewed. */
  failure?: ReactNode;
}

/** A locked frame with a page that takes a moment to create. */
export function PreviewPage({ makePage, failure, ...frame }: Props) {
  const { t } = useTranslation();
  const [made, setMade] = useState<{ by: Props['makePage']; html: string | null }>();

  useEffect(() => {
    let isWanted = true;
    Promise.resolve()
      .then(makePage)
      .catch(() => null)
      .then((html) => isWanted && setMade({ by: makePage, html }));
    return () => {
      isWanted = false;
    };
  }, [makePage]);

  if (made?.by !== makePage) return <PreviewNote />;
  if (made.html === null)
    return failure ?? <PreviewNote text={t('preview_not_supported')} failed />;
  return (
    <LockedFrame {...frame} html={made.html} onError={() => setMade({ ...made, html: null })} />
  );
}
