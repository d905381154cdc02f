import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { MachineGrant } from '@/model/machineGrant';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { ErrorLine } from '@/ui/ErrorLine';
import { Text } from '@/ui/Text';

interface Props {
  machineName: string;
  grant: MachineGrant;
  busy: boolean;
  failure: string | null;
  onClose(): void;
  onConfirm(): void;
}

export function RevokeDialog(props: Props) {
  const { machineName: machine, grant, busy, failure, onClose, onConfirm } = props;
  const { t } = useTranslation();
  const cancel = useRef<View>(null);
  const { redeemed } = grant;
  const title = t(redeemed ? 'machine_share_revoke_title' : 'machine_share_cancel_invite_title');
  const name = grant.granteeName || t('organization_member_unnamed');

  return (
    <DesktopDialog
      title={`${title} · ${machine}`}
      busy={busy}
      initialFocusRef={cancel}
      onClose={onClose}
    >
      <View style={styles.body}>
        <Text step="desktop.body">
          {redeemed
            ? t('machine_share_revoke_body', { name, machine })
            : t('machine_share_cancel_invite_body', { machine })}
        </Text>
        <ErrorLine text={failure === null ? '' : failure || t('machine_share_action_failed')} />
        <View style={styles.buttons}>
          <DesktopMachineAction
            compact
            actionRef={cancel}
            label={t('cancel')}
            disabled={busy}
            onPress={onClose}
          />
          <DesktopMachineAction
            compact
            destructive
            label={t(redeemed ? 'revoke' : 'cancel_invite')}
            busy={busy}
            onPress={onConfirm}
            testID="desktop-revoke-confirm"
          />
        </View>
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 8 },
});
