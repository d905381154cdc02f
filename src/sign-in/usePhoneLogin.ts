import { useRouter } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { createPhoneLoginForm, type PhoneLoginOptions } from '@/sign-in/phoneLoginForm';

export type PhoneLogin = ReturnType<typeof usePhoneLogin>;

/** One phone number form with its actions, alive as long as the screen that shows it. */
export function usePhoneLogin(options: PhoneLoginOptions = {}) {
  const { t } = useTranslation();
  const router = useRouter();
  const latest = useRef({ options, t, router });
  latest.current = { options, t, router };

  const [model] = useState(() => {
    const form = createPhoneLoginForm({
      options: () => latest.current.options,
      translate: (key) => latest.current.t(key),
      replaceRoute: (path) => latest.current.router.replace(path),
    });
    const { setState } = form.store;
    return {
      form,
      actions: {
        setPhone: (phone: string) => setState({ phone }),
        setCode: (code: string) => setState({ code }),
        setLoading: (loading: boolean) => setState({ loading }),
        setError: (error: string) => setState({ error }),
        clearError: () => setState({ error: '' }),
        setCaptchaVisible: (captchaVisible: boolean) => setState({ captchaVisible }),
        handleSendCode: form.handleSendCode,
        handleCaptchaVerified: form.handleCaptchaVerified,
        handleLogin: form.handleLogin,
      },
    };
  });
  useEffect(() => model.form.mount(), [model]);

  return {
    ...useStore(model.form.store),
    ...model.actions,
    captchaAppId: options.captchaAppId ?? '',
  };
}
