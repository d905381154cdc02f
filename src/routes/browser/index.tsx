import { Redirect } from 'expo-router';

/** The address "/" opens the sign-in. */
export default function BrowserIndex() {
  return <Redirect href="/(auth)/login" />;
}
