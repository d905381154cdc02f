/*
 * Draws the form for signing in with a phone number and a code. It stores no input itself: the
 * values come from the owner, and each edit passes through a `read…` function before it reaches
 * the owner's setter. From these values it works out on each render whether a code can be
 * requested and whether the form can be submitted. The submit button and the keyboard's done key
 * obey the same condition.
 */
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInput, useWindowDimensions, View } from 'react-native';
import {
  COUNTRY_CODE,
  hasForeignCode,
  isPhoneLoginCodeComplete,
  isPhoneLoginNumberComplete,
  readPhoneLoginCode,
  readPhoneLoginNumber,
} from '@/service/sign-in/phoneLogin';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Button } from '@/ui/input/Button';
import { Field } from '@/ui/input/Field';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';

interface Props {
  phone: string;
  setPhone: (phone: string) => void;
  code: string;
  setCode: (code: string) => void;
  /**
   * Seconds left before another code can be requested; 0 means there is no wait.
   */
  countdown: number;
  sendingCode: boolean;
  loading: boolean;
  onSendCode: () => void;
  onLogin: () => void;
  submitLabel?: string;
}

export function PhoneLoginPanel(props: Props) {
  const { phone, setPhone, code, setCode, countdown, sendingCode, loading } = props;
  const { t } = useTranslation();
  // In large text, the six digits and the button that sends a code don't fit on one line.
  const isTextLarge = useWindowDimensions().fontScale > 1.4;
  const codeInput = useRef<TextInput>(null);
  // Moves the focus to the code field as soon as a request for a code starts, without waiting for
  // the answer. With the flag as its only dependency, the effect doesn't pull the focus back while
  // the person types.
  useEffect(() => {
    if (sendingCode) codeInput.current?.focus();
  }, [sendingCode]);

  const numberComplete = isPhoneLoginNumberComplete(phone);
  // With a complete number and a `countdown` of 12, the button is disabled and its label counts 12
  // seconds; at 0 it is enabled and offers a code.
  const canSend = countdown === 0 && numberComplete && !sendingCode;
  // The countdown has no part in this, so a code that has arrived can be used while the next one
  // is still blocked.
  const canLogin = numberComplete && isPhoneLoginCodeComplete(code) && !loading;
  const sendLabel = countdown > 0 ? t('resend_code', { seconds: countdown }) : t('get_code');

  // `submitBehavior` keeps the phone field from losing the focus by itself, so the keyboard stays
  // up while the focus moves on to the code. The send button needs `accessibilityLabel` because
  // its text gives way to a hidden spinner during a request.
  return (
    <View style={styles.form}>
      <Field
        label={t('phone_field_label')}
        prefix={COUNTRY_CODE}
        value={phone}
        onChangeText={(text) => setPhone(readPhoneLoginNumber(text))}
        onSubmitEditing={() => codeInput.current?.focus()}
        submitBehavior="submit"
        returnKeyType="next"
        keyboardType="phone-pad"
        textContentType="telephoneNumber"
        autoComplete="tel-national"
        placeholder={t('phone_placeholder')}
        error={hasForeignCode(phone) ? t('phone_foreign') : null}
        testID="phone-input"
      />
      <Field
        ref={codeInput}
        label={t('code_field_label')}
        value={code}
        onChangeText={(text) => setCode(readPhoneLoginCode(text))}
        onSubmitEditing={() => canLogin && props.onLogin()}
        returnKeyType="done"
        keyboardType="phone-pad"
        textContentType="oneTimeCode"
        autoComplete="one-time-code"
        placeholder={t('code_placeholder')}
        testID="code-input"
        style={isTextLarge && styles.twoLines}
        inputStyle={isTextLarge && styles.line}
        action={
          <AccessibleButton
            accessibilityLabel={sendLabel}
            busy={sendingCode}
            disabled={!canSend}
            onPress={props.onSendCode}
            style={styles.send}
            testID="send-code-btn"
          >
            {sendingCode ? (
              <Spinner aria-hidden />
            ) : (
              <Text
                step="compactAction"
                tone={canSend ? 'brand' : 'tertiary'}
                style={styles.sendLabel}
              >
                {sendLabel}
              </Text>
            )}
          </AccessibleButton>
        }
      />
      <Button
        label={props.submitLabel ?? t('login_btn')}
        busy={loading}
        disabled={!canLogin}
        onPress={props.onLogin}
        style={styles.submit}
        testID="login-btn"
      />
    </View>
  );
}

/**
 * `twoLines` puts the send button below the digits, and `line` then stops the input from growing
 * along the column. Tabular digits are equally wide, so the label doesn't jitter as the seconds
 * change.
 */
const styles = StyleSheet.create({
  form: { gap: 20 },
  twoLines: { flexDirection: 'column' },
  line: { flex: 0 },
  send: {
    alignSelf: 'stretch',
    justifyContent: 'center',
    paddingHorizontal: 16,
    paddingVertical: metrics.field.paddingVertical,
    borderRadius: metrics.field.radius - 1,
  },
  sendLabel: { fontVariant: ['tabular-nums'] },
  submit: { width: '100%', marginTop: 8 },
});
