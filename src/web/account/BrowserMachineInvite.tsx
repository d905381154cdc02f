import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { MachineInviteScreen } from '@/machines/invitation/MachineInviteScreen';
import { declarePrivatePage } from '@/platform/pageHead';
import { Screen } from '@/ui/frame/Screen';
import { InvitationBody } from '@/ui/status/InvitationBody';
import { Text } from '@/ui/Text';
import { SignInRestored } from '@/web/account/SignInRestored';
import { AppLinks } from '@/web/downloads/AppLinks';
import { LanguageButton } from '@/web/frame/LanguageButton';

/** An invitation to a machine. It can be accepted in a browser, but the machine is used in the app. */
export function BrowserMachineInvite() {
  const { t } = useTranslation();
  const pageTitle = `${t('machine_invite_title')} · ${t('app_name')}`;
  useEffect(() => declarePrivatePage(pageTitle), [pageTitle]);
  const [isAccepted, setAccepted] = useState(false);
  const accepted = useCallback(() => setAccepted(true), []);
  if (isAccepted) return <Accepted />;
  return (
    <SignInRestored>
      <MachineInviteScreen openMachine={accepted} corner={<LanguageButton plain />} />
    </SignInRestored>
  );
}

function Accepted() {
  const { t } = useTranslation();
  return (
    <Screen scrolls testID="machine-invite-accepted">
      <InvitationBody icon="checkmark">
        <View role="status" style={styles.words}>
          <Text role="heading" step="largeTitle" centred>
            {t('machine_invite_accepted')}
          </Text>
          <Text step="secondary" tone="secondary" centred>
            {t('machine_invite_accepted_help')}
          </Text>
        </View>
        <AppLinks />
      </InvitationBody>
    </Screen>
  );
}

const styles = StyleSheet.create({ words: { gap: 8 } });
