import { type Href, useFocusEffect, useRouter } from 'expo-router';

/**
 * Leads from an address outside the signed-in frame to one of its screens. A link may arrive while
 * that frame is open, and a plain redirect would lay a second one over it, with all its sheets.
 */
export function RedirectToMain({ href }: { href: Href }) {
  const router = useRouter();
  useFocusEffect(() => router.dismissTo(href));
  return null;
}
