import { getAppDownloadUrl } from '@/machines/install/appDownloads';
import { getUserAgent } from '@/platform/browserPage';

/** The store's page for an iPhone, and the newest installer for the others. */
export const mobileAppDownloadUrl = getAppDownloadUrl;

export const isMobileBrowser = (): boolean => /Android|iPhone|iPad|iPod/i.test(getUserAgent());
