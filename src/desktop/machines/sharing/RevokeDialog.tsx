import { useTranslation } from 'react-i18next';
import type { MachineGrant } from '@/model/machine/machineGrant';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';

interface Props {
  machineName: string;
  grant: MachineGrant;
  busy: boolean;
  failure: string | null;
  onClose(): void;
  onConfirm(): void;
}

export function RevokeDialog(props: Props) {
  const { machineName: machine, grant, failure } = props;
  const { t } = useTranslation();
  const { redeemed } = grant;
  const title = t(redeemed ? 'machine_share_revoke_title' : 'machine_share_cancel_invite_title');
  const name = grant.granteeName || t('organization_member_unnamed');

  return (
    <DesktopConfirmation
      destructive
      title={`${title} · ${machine}`}
      body={
        redeemed
          ? t('machine_share_revoke_body', { name, machine })
          : t('machine_share_cancel_invite_body', { machine })
      }
      confirmLabel={t(redeemed ? 'revoke' : 'cancel_invite')}
      cancelLabel={t('cancel')}
      busy={props.busy}
      error={failure === '' ? t('machine_share_action_failed') : failure}
      onCancel={props.onClose}
      onConfirm={props.onConfirm}
    />
  );
}
