import { Redirect } from 'expo-router';

/** For an address that has no screen on the phone. */
export function StartRedirect() {
  return <Redirect href="/" />;
}
