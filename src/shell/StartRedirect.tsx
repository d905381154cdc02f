import { Redirect } from 'expo-router';

/** Opens the start page for an address that has no screen on the phone. */
export function StartRedirect() {
  return <Redirect href="/" />;
}
