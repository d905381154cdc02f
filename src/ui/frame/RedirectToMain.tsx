import { type Href, useFocusEffect, useRouter } from 'expo-router';

/**
 * Goes from an address outside the signed-in frame to a screen inside it. A link may arrive while the frame
 * is already open. A plain redirect would then open a second frame, with all its sheets, above the first
 * one.
 */
export function RedirectToMain({ href }: { href: Href }) {
  const router = useRouter();
  useFocusEffect(() => router.dismissTo(href));
  return null;
}
