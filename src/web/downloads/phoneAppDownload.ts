import { getAppDownloadUrl } from '@/machines/install/appDownloads';
import { getUserAgent } from '@/platform/browserPage';

/** Where to get the app: the store's page for iPhones, the newest installer for other platforms. */
export const mobileAppDownloadUrl = getAppDownloadUrl;

export const isMobileBrowser = (): boolean => /Android|iPhone|iPad|iPod/i.test(getUserAgent());
