/*
 * Draws the form for signing in with a phone number and a one-time code. The parent owns the
 * number, the code, the countdown and both busy flags, and does the requests; the panel itself
 * remembers just which field has the focus. Typed text is reduced to digits and cut to length
 * before it reaches the parent, and from the values that come back the panel derives whether a
 * code may be requested and whether the form may be submitted.
 */
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, StyleSheet, Text, TextInput, View } from 'react-native';
import { isPhoneLoginCodeComplete, isPhoneLoginNumberComplete } from '@/service/phoneLogin';
import { AccessibleButton } from '@/ui/AccessibleButton';
import type { ThemeColors } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

interface Props {
  /** The national number's digits, without "+86". */
  phone: string;
  /**
   * Called with digits alone, 11 at most. Separators are dropped before the cut, so spaces or
   * hyphens in a pasted number don't use up places.
   */
  setPhone: (phone: string) => void;
  code: string;
  /**
   * Called with at most 6 digits: "12 34 567" arrives as "123456".
   */
  setCode: (code: string) => void;
  /** Seconds until another code may be requested. */
  countdown: number;
  /**
   * While true, a spinner replaces the text of the request button, and no further code can be
   * requested.
   */
  sendingCode: boolean;
  /**
   * While true, the form can't be submitted a second time, and the login button shows a spinner.
   */
  loading: boolean;
  onSendCode: () => void;
  /**
   * Reached from the login button and from the code field's Done key, in both cases with canLogin
   * as the condition.
   */
  onLogin: () => void;
  /**
   * Replaces the login button's usual text, for screens where the same form serves another
   * purpose.
   */
  submitLabel?: string;
  colors: ThemeColors;
}

/**
 * Keeps 0 to 9 and drops the rest, full-width digits included, so "12 3-4" gives "1234" and a text
 * without digits gives an empty string.
 */
const digitsOf = (text: string): string => text.replace(/\D/g, '');

export function PhoneLoginPanel(props: Props) {
  const { phone, setPhone, code, setCode, countdown, sendingCode, loading, colors } = props;
  const { t } = useTranslation();
  // Affects the border colour alone. It becomes null on blur, so neither field is highlighted once
  // the keyboard is dismissed.
  const [focused, setFocused] = useState<'phone' | 'code' | null>(null);
  // Lets the Next key of the phone field move the focus to the code.
  const codeInput = useRef<TextInput>(null);

  const numberComplete = isPhoneLoginNumberComplete(phone);
  // The countdown must be exactly 0: at 1 the button still shows the remaining seconds and stays
  // disabled, even with a complete number.
  const canSend = countdown === 0 && numberComplete && !sendingCode;
  // The countdown plays no part here, since a code that has arrived can be used before another may
  // be requested. The Done key tests this value itself because it bypasses the button's disabled
  // state. As loading makes it false too, the button's colour tests loading separately, or it
  // would turn pale during the request.
  const canLogin = numberComplete && isPhoneLoginCodeComplete(code) && !loading;

  // A function rather than a fixed style, because the two boxes differ in whether their own name
  // matches the focused one.
  const field = (name: 'phone' | 'code') => [
    styles.field,
    {
      backgroundColor: colors.surface,
      borderColor: focused === name ? colors.brand : colors.border,
    },
  ];
  const label = [mobileTypography.metadata, styles.label, { color: colors.textSecondary }];
  const input = [mobileTypography.body, styles.input, { color: colors.text }];

  return (
    <View>
      <Text style={label}>{t('phone_field_label')}</Text>
      <View style={field('phone')}>
        <Text style={[mobileTypography.body, { color: colors.text }]}>+86</Text>
        <View style={[styles.divider, { backgroundColor: colors.groupedSeparator }]} />
        <TextInput
          value={phone}
          onChangeText={(text) => setPhone(digitsOf(text).slice(0, 11))}
          onFocus={() => setFocused('phone')}
          onBlur={() => setFocused(null)}
          onSubmitEditing={() => codeInput.current?.focus()}
          submitBehavior="submit"
          returnKeyType="next"
          keyboardType="phone-pad"
          textContentType="telephoneNumber"
          autoComplete="tel"
          placeholder={t('phone_placeholder')}
          placeholderTextColor={colors.textTertiary}
          accessibilityLabel={t('phone_field_label')}
          style={input}
          testID="phone-input"
        />
      </View>

      <Text style={label}>{t('code_field_label')}</Text>
      <View style={field('code')}>
        <TextInput
          ref={codeInput}
          value={code}
          onChangeText={(text) => setCode(digitsOf(text).slice(0, 6))}
          onFocus={() => setFocused('code')}
          onBlur={() => setFocused(null)}
          onSubmitEditing={() => canLogin && props.onLogin()}
          returnKeyType="done"
          keyboardType="phone-pad"
          textContentType="oneTimeCode"
          autoComplete="one-time-code"
          placeholder={t('code_placeholder')}
          placeholderTextColor={colors.textTertiary}
          accessibilityLabel={t('code_field_label')}
          style={input}
          testID="code-input"
        />
        <AccessibleButton
          busy={sendingCode}
          disabled={!canSend}
          onPress={props.onSendCode}
          style={styles.send}
          testID="send-code-btn"
        >
          {sendingCode ? (
            <ActivityIndicator size="small" color={colors.brand} />
          ) : (
            <Text
              style={[
                mobileTypography.compactAction,
                { color: canSend ? colors.brand : colors.textTertiary },
              ]}
            >
              {countdown > 0 ? t('resend_code', { seconds: countdown }) : t('get_code')}
            </Text>
          )}
        </AccessibleButton>
      </View>

      <AccessibleButton
        busy={loading}
        disabled={!canLogin}
        onPress={props.onLogin}
        style={({ pressed }) => [
          styles.submit,
          {
            backgroundColor:
              !canLogin && !loading ? colors.brandLight : pressed ? colors.brandDark : colors.brand,
          },
        ]}
        testID="login-btn"
      >
        {loading ? (
          <ActivityIndicator color="#ffffff" />
        ) : (
          <Text
            style={[mobileTypography.sectionTitle, { color: canLogin ? '#ffffff' : colors.brand }]}
          >
            {props.submitLabel ?? t('login_btn')}
          </Text>
        )}
      </AccessibleButton>
    </View>
  );
}

const styles = StyleSheet.create({
  label: { marginBottom: 8 },
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 52,
    paddingLeft: 16,
    marginBottom: 20,
    borderWidth: 1,
    borderRadius: 12,
  },
  divider: { width: StyleSheet.hairlineWidth, height: 20, marginHorizontal: 12 },
  input: { flex: 1, minWidth: 0, alignSelf: 'stretch', paddingVertical: 12, outlineWidth: 0 },
  send: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 16 },
  submit: {
    minHeight: 52,
    marginTop: 8,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
  },
});
