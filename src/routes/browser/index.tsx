import { Redirect } from 'expo-router';

/** As on every surface, an address without a room or a page opens the sign-in. */
export default function BrowserIndex() {
  return <Redirect href="/(auth)/login" />;
}
