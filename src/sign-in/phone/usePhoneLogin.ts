import { router } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { createPhoneLoginForm, type PhoneLoginOptions } from '@/sign-in/phone/phoneLoginForm';
import { useModel } from '@/ui/useModel';

export type PhoneLogin = ReturnType<typeof usePhoneLogin>;

export function usePhoneLogin(inputs: PhoneLoginOptions = {}) {
  const { t } = useTranslation();
  const [state, form] = useModel(
    (options) =>
      createPhoneLoginForm({
        options,
        replaceRoute: (path) => router.replace(path),
      }),
    [],
    { inputs },
  );
  return { ...state, ...form, error: state.error && t(state.error) };
}
