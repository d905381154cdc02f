import { Redirect } from 'expo-router';

/** Only the phone makes calls. */
export default function RetiredVoiceRoute() {
  return <Redirect href="/" />;
}
