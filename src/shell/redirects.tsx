import { Redirect } from 'expo-router';

/** Opens the start page for an address that has no screen on this surface. */
export const StartRedirect = () => <Redirect href="/" />;

/** Old links to organisations open the settings. */
export const RetiredOrganizationsRoute = () => <Redirect href="/(main)/profile" />;

/** The desktop's route for voice calls. Only the phone makes calls. */
export const RetiredVoiceRoute = StartRedirect;

/** The desktop's route for the scanner. On a computer, machines are added in the list of machines. */
export const DesktopScanRetiredRoute = () => <Redirect href="/(main)/machines" />;

/** The start page of the browser surface is the sign-in. */
export const BrowserIndexRedirect = () => <Redirect href="/(auth)/login" />;
