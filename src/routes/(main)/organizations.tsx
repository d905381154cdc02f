/*
 * Sends whoever opens the organizations page on to the profile page.
 */
import { Redirect } from 'expo-router';

export default function RetiredOrganizationsRoute() {
  return <Redirect href="/(main)/profile" />;
}
