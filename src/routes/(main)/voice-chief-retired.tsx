import { Redirect } from 'expo-router';

/** The desktop has this route in place of the screen for voice calls, because only the phone makes calls. */
export default function RetiredVoiceRoute() {
  return <Redirect href="/" />;
}
