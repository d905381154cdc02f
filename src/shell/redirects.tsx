import { Redirect } from 'expo-router';

/** Opens the start page for an address that has no screen on this surface. */
export const StartRedirect = () => <Redirect href="/" />;

/** Organisations no longer exist. */
export const RetiredOrganizationsRoute = () => <Redirect href="/(main)/profile" />;

/** The desktop has this route in place of the screen for voice calls, because only the phone makes calls. */
export const RetiredVoiceRoute = StartRedirect;

/** Only the phone can scan. On a computer, machines are added in the list of machines. */
export const DesktopScanRetiredRoute = () => <Redirect href="/(main)/machines" />;

/** The start page of the browser surface is the sign-in. */
export const BrowserIndexRedirect = () => <Redirect href="/(auth)/login" />;
