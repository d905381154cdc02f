import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { RoomActivationMode } from '@/model/room/room';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { FloatingSheet } from '@/ui/modal/FloatingSheet';
import { useLeavingModal } from '@/ui/modal/useLeavingModal';
import { Toast, useToast } from '@/ui/status/Toast';
import { CurrentRun } from './CurrentRun';
import { SummaryCard } from './SummaryCard';
import { canShowSessionSchedules, type SessionDetails } from './sessionDetails';

/** When the person chooses an action, the sheet closes first. Only then is the action's function called. */
interface SessionDetailsModalProps extends SessionDetails {
  sessionId: string;
  visible: boolean;
  onClose(): void;
  canManage: boolean;
  /** If true, a press on "files" only shows a toast, and the sheet stays open. */
  machineOffline: boolean;
  onOpenFileBrowser(): void;
  onRename(): void;
  onDelete(): void;
  onOpenAgentSettings?(): void;
  /** When the agent answers in the room. Given only if the conversation is shown inside a room. */
  workMode?: {
    activationMode?: RoomActivationMode;
    picker: ReactNode;
  };
}

export function SessionDetailsModal(props: SessionDetailsModalProps) {
  const { isPresent, ...modal } = useLeavingModal(props.visible, props.onClose);
  return isPresent ? <PresentSheet {...props} {...modal} /> : null;
}

type SheetProps = SessionDetailsModalProps & Omit<ReturnType<typeof useLeavingModal>, 'isPresent'>;

function PresentSheet(props: SheetProps) {
  const { sessionId, agentIdentityId, canManage, close, onOpenAgentSettings } = props;
  const { t } = useTranslation();
  const { toast, showToast, hideToast } = useToast();
  const [choosesMode, setChoosesMode] = useState(false);
  const workMode = canManage ? props.workMode : undefined;

  const sheet = {
    visible: props.visible,
    onClose: () => close(),
    onDismiss: props.onDismiss,
    testID: 'session-details',
  };
  if (workMode && choosesMode) {
    return (
      <FloatingSheet {...sheet} title={t('spaces_agent_work_mode')}>
        {workMode.picker}
      </FloatingSheet>
    );
  }
  if (!agentIdentityId) {
    const overlay = <Toast visible={!!toast} message={toast?.message ?? ''} onHide={hideToast} />;
    return (
      <FloatingSheet {...sheet} title={t('session_details_accessibility')} overlay={overlay}>
        <SummaryCard details={props} />
        <SessionActions {...props} showToast={showToast} />
      </FloatingSheet>
    );
  }
  const mode = workMode?.activationMode;
  return (
    <FloatingSheet {...sheet} title={t('session_details_managed_agent')}>
      <SummaryCard
        details={props}
        onPress={onOpenAgentSettings && (() => close(onOpenAgentSettings))}
      />
      <CurrentRun details={props} />
      {workMode && (
        <Section>
          <Row
            icon="options-outline"
            title={
              t('spaces_agent_work_mode') + (mode ? `：${t(`spaces_agent_mode_${mode}`)}` : '')
            }
            onPress={() => setChoosesMode(true)}
            testID="session-work-mode"
          />
        </Section>
      )}
      {!!sessionId && canShowSessionSchedules(canManage, agentIdentityId) && (
        <ConversationSchedules sessionId={sessionId} />
      )}
    </FloatingSheet>
  );
}

function SessionActions(props: SheetProps & { showToast(message: string): void }) {
  const { canManage, close } = props;
  const { t } = useTranslation();
  const openFiles = () =>
    props.machineOffline
      ? props.showToast(t('machine_offline_error'))
      : close(props.onOpenFileBrowser);
  return (
    <>
      <Section>
        <Row
          icon="folder-outline"
          title={t('file_browser')}
          onPress={openFiles}
          testID="session-files"
        />
        {canManage && (
          <Row
            icon="create-outline"
            title={t('rename_session')}
            onPress={() => close(props.onRename)}
            testID="session-rename"
          />
        )}
      </Section>
      {canManage && (
        <Section>
          <Row
            icon="trash-outline"
            title={t('delete_session')}
            destructive
            onPress={() => close(props.onDelete)}
            testID="session-delete"
          />
        </Section>
      )}
    </>
  );
}
