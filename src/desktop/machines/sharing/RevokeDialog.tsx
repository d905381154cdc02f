import { useTranslation } from 'react-i18next';
import { describeGrant } from '@/machines/sharing/describeGrant';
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
  const { machineName, failure } = props;
  const { t } = useTranslation();
  const { question, consequence, revoke } = describeGrant(props.grant, machineName, t);

  return (
    <DesktopConfirmation
      destructive
      title={`${question} · ${machineName}`}
      body={consequence}
      confirmLabel={revoke}
      cancelLabel={t('cancel')}
      busy={props.busy}
      error={failure === '' ? t('machine_share_action_failed') : failure}
      onCancel={props.onClose}
      onConfirm={props.onConfirm}
    />
  );
}
