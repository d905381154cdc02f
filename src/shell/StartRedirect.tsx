import { Redirect } from 'expo-router';

/** For an address at which the phone has nothing to show. */
export function StartRedirect() {
  return <Redirect href="/" />;
}
