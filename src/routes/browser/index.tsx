import { Redirect } from 'expo-router';

/** An address without a room or a page leads to the sign-in, as on every surface. */
export default function BrowserIndex() {
  return <Redirect href="/(auth)/login" />;
}
