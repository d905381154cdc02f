import { useEffect } from 'react';
import { reloadAt } from '@/platform/browserPage';
import { getPublicSiteUrl } from '@/service/http/serverAddress';

/** Opens the site's own home page, which is not part of this app. */
export function PublicSiteRedirect() {
  useEffect(() => reloadAt(getPublicSiteUrl()), []);
  return null;
}
