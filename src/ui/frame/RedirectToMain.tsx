import { type Href, useFocusEffect, useRouter } from 'expo-router';

/**
 * Goes from an address outside the signed-in frame to a screen inside it. If the frame is already open, a
 * plain redirect would open a second one above it, with all its sheets.
 */
export function RedirectToMain({ href }: { href: Href }) {
  const router = useRouter();
  useFocusEffect(() => router.dismissTo(href));
  return null;
}
