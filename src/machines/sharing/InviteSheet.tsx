import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { StatusCard } from '@/machines/card/StatusCard';
import { EXPIRY_CHOICES } from '@/machines/sharing/grantRules';
import type { MachineSharingModel, MachineSharingState } from '@/machines/sharing/machineSharing';
import { copyText } from '@/platform/clipboard';
import { shareText } from '@/platform/shareText';
import { Button } from '@/ui/input/Button';
import { ChoiceChip, ChoiceGroup } from '@/ui/input/ChoiceChip';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { QrCode } from '@/ui/picture/QrCode';
import { shareInviteQrOutline } from '@/ui/picture/qrOutline';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { tell } from '@/ui/status/tell';
import { Text } from '@/ui/Text';

interface Props {
  machineName: string;
  state: MachineSharingState;
  sharing: MachineSharingModel;
}

/** Asks how long an invitation should last, and then shows the invitation. */
export function InviteSheet({ machineName, state, sharing }: Props) {
  const { t } = useTranslation();
  const { invite, createFailure, loadFailure } = state;
  return (
    <BottomSheet
      isOpen={state.isInviting}
      onClose={sharing.closeInviting}
      title={t('machine_share_invite_use')}
      closeButtonStyle="icon"
    >
      <View style={styles.body} testID="machine-invite-sheet">
        <StatusCard tone="warning" text={t('machine_share_risk')} />
        {invite ? (
          <InviteLink machine={machineName} url={invite.inviteUrl} />
        ) : (
          <ExpiryChooser state={state} sharing={sharing} />
        )}
        <ErrorLine centred text={createFailure ?? loadFailure} />
      </View>
    </BottomSheet>
  );
}

function ExpiryChooser({ state, sharing }: Omit<Props, 'machineName'>) {
  const { t } = useTranslation();
  return (
    <>
      <View style={styles.choice}>
        <Text step="compactAction">{t('expiry')}</Text>
        <ChoiceGroup label={t('expiry')}>
          {EXPIRY_CHOICES.map((expiry) => (
            <ChoiceChip
              key={expiry}
              label={t(`expiry_${expiry}`)}
              selected={expiry === state.expiry}
              disabled={state.creating}
              onPress={() => sharing.chooseExpiry(expiry)}
            />
          ))}
        </ChoiceGroup>
      </View>
      <Button
        label={t('machine_share_generate_link')}
        busy={state.creating}
        onPress={sharing.createInvite}
        testID="machine-share-create"
      />
    </>
  );
}

function InviteLink({ machine, url }: { machine: string; url: string }) {
  const { t } = useTranslation();
  const copy = () => copyText(url).catch(() => tell('setup_copy_failed'));
  const share = () =>
    shareText(t('machine_share_system_message', { machine, url })).then(
      (outcome) => outcome === 'copied' && tell('link_copied'),
      () => tell('machine_share_action_failed'),
    );
  return (
    <>
      <MachineInviteQr value={url} />
      <Text
        selectable
        centred
        step="metadata"
        tone="secondary"
        numberOfLines={2}
        testID="machine-invite-url"
      >
        {url}
      </Text>
      <View style={styles.buttons}>
        <Button
          tone="secondary"
          icon="copy-outline"
          label={t('copy_link')}
          onPress={copy}
          style={styles.button}
        />
        <Button icon="share-outline" label={t('share')} onPress={share} style={styles.button} />
      </View>
    </>
  );
}

/** Shows a text in place of the QR code if the link is too long for one. */
function MachineInviteQr({ value }: { value: string }) {
  const { t } = useTranslation();
  return useMemo(() => shareInviteQrOutline(value.trim()), [value]) ? (
    <QrCode
      text={value.trim()}
      size={176}
      margin={4}
      label={t('machine_share_qr_label')}
      testID="machine-invite-qr"
    />
  ) : (
    <Text centred step="secondary" tone="muted">
      {t('machine_share_qr_unavailable')}
    </Text>
  );
}

const styles = StyleSheet.create({
  body: { width: '100%', maxWidth: 608, alignSelf: 'center', gap: 20, paddingTop: 16 },
  choice: { gap: 10 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  button: { flexGrow: 1, flexBasis: 150, paddingHorizontal: 12 },
});
