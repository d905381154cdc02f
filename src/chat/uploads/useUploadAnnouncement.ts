import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { announce } from '@/platform/screenReader';
import { type ChatUploadTask, isStuck, isUnfinished } from './uploadTask';

/**
 * Makes a screen reader say once, for all files that are being uploaded together, that they are uploaded. Files that
 * were removed or sent meanwhile don't count, and neither do failed ones, of which a dialog tells.
 */
export function useUploadAnnouncement(tasks: readonly ChatUploadTask[]): void {
  const { t } = useTranslation();
  const together = useRef(new Set<string>());

  useEffect(() => {
    const underWay = tasks.filter((task) => isUnfinished(task) && !isStuck(task));
    for (const { id } of underWay) together.current.add(id);
    if (underWay.length > 0) return;
    const uploaded = tasks.filter((task) => together.current.has(task.id) && !isUnfinished(task));
    together.current.clear();
    if (uploaded.length > 0) announce(t('attachments_uploaded', { count: uploaded.length }));
  }, [tasks, t]);
}
