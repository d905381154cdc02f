import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { EXPIRY_CHOICES } from '@/machines/sharing/grantRules';
import type { MachineSharingModel, MachineSharingState } from '@/machines/sharing/machineSharing';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopDialogButtons } from '@/ui/desktop/DesktopDialogButtons';
import { DesktopDialogClose } from '@/ui/desktop/DesktopDialogClose';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopRadioGroup } from '@/ui/desktop/DesktopRadioGroup';
import { Field } from '@/ui/input/Field';
import { COPIED_FOR_MS, useCopyFeedback } from '@/ui/input/useCopyFeedback';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';

interface Props {
  machineName: string;
  state: MachineSharingState;
  sharing: MachineSharingModel;
}

/** Asks how long an invitation lasts, and then shows its link. */
export function InviteDialog({ machineName, state, sharing }: Props) {
  const { t } = useTranslation();
  const close = useRef<View>(null);
  const { invite, expiry, creating, createFailure } = state;
  const [copied, copy] = useCopyFeedback(invite?.inviteUrl ?? '', COPIED_FOR_MS);
  const error = createFailure ?? (copied === 'failed' && t('machine_share_action_failed'));

  return (
    <DesktopDialog
      title={`${t('machine_share_invite_use')} · ${machineName}`}
      busy={creating}
      initialFocusRef={close}
      onClose={sharing.closeInviting}
    >
      <View style={styles.body} testID="desktop-invite">
        <Text step="desktop.body" tone="secondary">
          {t('machine_share_risk')}
        </Text>
        {invite ? (
          <View style={styles.link}>
            <View style={styles.field}>
              <Field
                hidesLabel
                label={t('copy_link')}
                value={invite.inviteUrl}
                readOnly
                selectTextOnFocus
                testID="desktop-invite-url"
              />
            </View>
            <DesktopMachineAction
              compact
              primary
              icon={copied === 'copied' ? 'checkmark' : 'copy-outline'}
              label={t(copied === 'copied' ? 'copied' : 'copy_link')}
              onPress={copy}
            />
          </View>
        ) : (
          <View style={styles.choice}>
            <Text step="desktop.sectionTitle">{t('expiry')}</Text>
            <DesktopRadioGroup
              label={t('expiry')}
              options={EXPIRY_CHOICES.map((id) => ({ id, label: t(`expiry_${id}`) }))}
              value={expiry}
              disabled={creating}
              onChange={sharing.chooseExpiry}
            />
          </View>
        )}
        <ErrorLine text={error || ''} />
        <DesktopDialogButtons>
          <DesktopDialogClose
            actionRef={close}
            label={t('close')}
            onPress={sharing.closeInviting}
          />
          {!invite && (
            <DesktopMachineAction
              compact
              primary
              label={t('machine_share_generate_link')}
              busy={creating}
              onPress={sharing.createInvite}
              testID="desktop-invite-create"
            />
          )}
        </DesktopDialogButtons>
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
  link: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  field: { flex: 1, minWidth: 0 },
  choice: { gap: 8 },
});
