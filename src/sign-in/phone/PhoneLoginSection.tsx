/*
 * Connects one `PhoneLogin` to the parts that draw it. The spread passes its values and setters to
 * the panel, which has other names for the two handlers, so these are passed one by one.
 */
import { StyleSheet, View } from 'react-native';
import { PhoneLoginPanel } from '@/sign-in/phone/PhoneLoginPanel';
import { TencentCaptchaModal } from '@/sign-in/phone/TencentCaptchaModal';
import type { PhoneLogin } from '@/sign-in/phone/usePhoneLogin';
import { ErrorLine } from '@/ui/status/ErrorLine';

/** Shows everything that belongs to a `usePhoneLogin`: the form, the captcha and the error. */
export function PhoneLoginSection(props: { login: PhoneLogin; submitLabel?: string }) {
  const { login, submitLabel } = props;
  // Closing the captcha only hides it. A solved or failed one goes to its own handler, which the
  // sheet calls before `onClose`.
  return (
    <View>
      <PhoneLoginPanel
        {...login}
        onSendCode={login.handleSendCode}
        onLogin={login.handleLogin}
        submitLabel={submitLabel}
      />
      <ErrorLine text={login.error} style={styles.error} testID="login-error" />
      <TencentCaptchaModal
        visible={login.captchaVisible}
        appId={login.captchaAppId ?? ''}
        onClose={() => login.setCaptchaVisible(false)}
        onVerified={login.handleCaptchaVerified}
        onFailed={login.handleCaptchaFailed}
      />
    </View>
  );
}

const styles = StyleSheet.create({ error: { marginTop: 16 } });
