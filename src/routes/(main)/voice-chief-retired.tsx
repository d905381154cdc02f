import { Redirect } from 'expo-router';

/** Replaces the screen for voice calls on the desktop. Only the phone makes calls. */
export default function RetiredVoiceRoute() {
  return <Redirect href="/" />;
}
