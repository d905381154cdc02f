import { useLocalSearchParams } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { KeyboardAvoidingView, ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { openUrl } from '@/platform/openUrl';
import { sanitizeAuthRedirect } from '@/service/authRedirect';
import type { AuthPublicConfig } from '@/service/phoneLogin';
import { getPublicSiteUrl } from '@/service/serverAddress';
import { PhoneLoginPanel } from '@/sign-in/PhoneLoginPanel';
import { TencentCaptchaModal } from '@/sign-in/TencentCaptchaModal';
import { useAuthPublicConfig } from '@/sign-in/useAuthPublicConfig';
import { usePhoneLogin } from '@/sign-in/usePhoneLogin';
import { Logo } from '@/ui/Logo';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

export function LoginScreen({ defaultRedirect }: { defaultRedirect?: string }) {
  return <LoginScreenBody config={useAuthPublicConfig()} defaultRedirect={defaultRedirect} />;
}

interface BodyProps {
  config: AuthPublicConfig;
  defaultRedirect?: string;
}

export function LoginScreenBody({ config, defaultRedirect = '/' }: BodyProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const { redirect } = useLocalSearchParams<{ redirect?: string }>();
  const captchaAppId = config.tencentCaptchaAppId ?? '';
  const login = usePhoneLogin({
    captchaAppId,
    redirectTo: sanitizeAuthRedirect(redirect, defaultRedirect),
  });

  const openPrivacy = () => openUrl(`${getPublicSiteUrl().replace(/\/+$/, '')}/privacy`);

  return (
    <SafeAreaView style={[styles.screen, { backgroundColor: colors.bg }]}>
      <KeyboardAvoidingView behavior="padding" style={styles.screen}>
        <ScrollView
          contentContainerStyle={styles.page}
          keyboardShouldPersistTaps="handled"
          keyboardDismissMode="on-drag"
        >
          <View style={styles.brand}>
            <View style={[styles.logo, { borderColor: colors.border }]}>
              <Logo size={22} />
            </View>
            <Text style={[mobileTypography.navigationTitle, { color: colors.text }]}>
              {t('app_name')}
            </Text>
          </View>
          <Text
            accessibilityRole="header"
            style={[styles.title, { color: colors.text }]}
            testID="native-login-title"
          >
            {t('login_form_title_default')}
          </Text>

          <TencentCaptchaModal
            visible={login.captchaVisible}
            appId={captchaAppId}
            onClose={() => login.setCaptchaVisible(false)}
            onVerified={login.handleCaptchaVerified}
          />
          <PhoneLoginPanel
            phone={login.phone}
            setPhone={login.setPhone}
            code={login.code}
            setCode={login.setCode}
            countdown={login.countdown}
            sendingCode={login.sendingCode}
            loading={login.loading}
            onSendCode={login.handleSendCode}
            onLogin={login.handleLogin}
            colors={colors}
          />
          {login.error ? (
            <Text
              accessibilityRole="alert"
              accessibilityLiveRegion="polite"
              style={[mobileTypography.secondary, styles.error, { color: colors.errorText }]}
              testID="login-error"
            >
              {login.error}
            </Text>
          ) : null}

          <Text style={[mobileTypography.metadata, styles.legal, { color: colors.textMuted }]}>
            {t('login_legal_prefix')}
            <Text
              accessibilityRole="link"
              onPress={openPrivacy}
              style={{ color: colors.brand }}
              testID="login-privacy"
            >
              {t('privacy_title')}
            </Text>
          </Text>
        </ScrollView>
      </KeyboardAvoidingView>
    </SafeAreaView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  page: {
    flexGrow: 1,
    width: '100%',
    maxWidth: 480,
    alignSelf: 'center',
    paddingHorizontal: 24,
    paddingTop: 24,
    paddingBottom: 16,
  },
  brand: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  logo: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 10,
  },
  title: { fontSize: 28, lineHeight: 36, fontWeight: '600', marginTop: 48, marginBottom: 32 },
  error: { marginTop: 16 },
  legal: { marginTop: 'auto', paddingTop: 32, textAlign: 'center' },
});
