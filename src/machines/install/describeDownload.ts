import type { TFunction } from 'i18next';
import type { Fact } from '@/model/text/joinFacts';
import type { AppDownloadEntry } from './appDownloads';

/** The facts about an installer that are shown before its download. */
export const describeDownload = (
  { version, arch, minimumSystem, status, size }: AppDownloadEntry,
  t: TFunction,
): Fact[] => [
  version,
  arch,
  minimumSystem,
  status === 'preview' && t('setup_preview'),
  `${Math.round(size / 1024 / 1024)} MB`,
];
