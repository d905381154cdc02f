import { type Href, useFocusEffect, useRouter } from 'expo-router';

/**
 * Opens a screen inside the signed-in part of the app, from an address outside of that part. If that part
 * is already open, a plain redirect would open it a second time, on top of the first one.
 */
export function RedirectToMain({ href }: { href: Href }) {
  const router = useRouter();
  useFocusEffect(() => router.dismissTo(href));
  return null;
}
