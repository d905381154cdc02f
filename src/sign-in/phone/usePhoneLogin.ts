import { router } from 'expo-router';
import { i18n } from '@/i18n/setup';
import { createPhoneLoginForm, type PhoneLoginOptions } from '@/sign-in/phone/phoneLoginForm';
import { useModel } from '@/ui/useModel';

export type PhoneLogin = ReturnType<typeof usePhoneLogin>;

export function usePhoneLogin(inputs: PhoneLoginOptions = {}) {
  const [state, form] = useModel(
    (options) =>
      createPhoneLoginForm({
        options,
        translate: (key) => i18n.t(key),
        replaceRoute: (path) => router.replace(path),
      }),
    [],
    { inputs },
  );
  return { ...state, ...form };
}
