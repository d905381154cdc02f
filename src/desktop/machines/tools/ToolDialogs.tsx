import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { ToolNotice } from '@/machines/tools/machineTools';
import { describeNotice } from '@/machines/tools/toolTexts';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopDialogButtons } from '@/ui/desktop/DesktopDialogButtons';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Text } from '@/ui/Text';

/** Asks before an import: only the person knows whether the session is still running elsewhere. */
export function ConfirmImportDialog(props: { onCancel(): void; onConfirm(): void }) {
  const { t } = useTranslation();
  return (
    <DesktopConfirmation
      title={t('acp_external_takeover_title')}
      body={t('acp_external_takeover_body')}
      confirmLabel={t('acp_external_takeover_action')}
      cancelLabel={t('cancel')}
      {...props}
    />
  );
}

export function NoticeDialog({ notice, onClose }: { notice: ToolNotice; onClose(): void }) {
  const { t } = useTranslation();
  const close = useRef<View>(null);
  const { title, text } = describeNotice(notice, t);
  return (
    <DesktopDialog title={title} initialFocusRef={close} onClose={onClose}>
      <View style={styles.body}>
        <Text selectable role={'text' in notice ? 'alert' : undefined} step="desktop.body">
          {text}
        </Text>
        <DesktopDialogButtons>
          <DesktopMachineAction compact actionRef={close} label={t('close')} onPress={onClose} />
        </DesktopDialogButtons>
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
});
