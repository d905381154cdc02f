import type { Href } from 'expo-router';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { PlainMessageKey } from '@/i18n/keys';
import { AppPageHeader } from '@/ui/AppPageHeader';
import { ConnectivityHeader } from '@/ui/ConnectivityHeader';
import type { IconName } from '@/ui/Icon';
import { Notice } from '@/ui/Notice';
import { Screen } from '@/ui/Screen';
import { useGoBack } from '@/ui/useGoBack';

interface Props {
  title: PlainMessageKey;
  icon: IconName;
  /** Says what is missing here. */
  text: PlainMessageKey;
  /** Where the back button leads when nothing lies beneath; root tabs have no back button. */
  fallback?: Href;
  trailing?: ReactNode;
  children?: ReactNode;
  testID?: string;
}

/** A place that the app already leads to and that has no screen of its own yet. */
export function BareScreen({ title, icon, text, fallback, trailing, children, testID }: Props) {
  const { t } = useTranslation();
  const goBack = useGoBack(fallback);
  const header = fallback ? (
    <AppPageHeader title={t(title)} onBack={goBack} trailing={trailing} />
  ) : (
    <ConnectivityHeader title={t(title)} trailing={trailing} />
  );
  return (
    <Screen header={header} testID={testID}>
      <Notice icon={icon} text={t(text)}>
        {children}
      </Notice>
    </Screen>
  );
}
