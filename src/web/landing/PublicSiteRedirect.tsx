import { useEffect } from 'react';
import { reloadAt } from '@/platform/browserPage';
import { getPublicSiteUrl } from '@/service/http/serverAddress';

/** The site has its own home page. Nothing is drawn while the browser leaves for it. */
export function PublicSiteRedirect() {
  useEffect(() => reloadAt(getPublicSiteUrl()), []);
  return null;
}
