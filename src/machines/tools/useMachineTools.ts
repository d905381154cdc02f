import { router } from 'expo-router';
import { i18n } from '@/i18n/setup';
import { createMachineTools, type ToolNotice } from '@/machines/tools/machineTools';
import { toolCalls } from '@/machines/tools/toolCalls';
import { alert, confirm } from '@/platform/dialogs';
import { useModel } from '@/ui/useModel';

function say(notice: ToolNotice): void {
  const { t } = i18n;
  if ('text' in notice) alert(t(notice.key), notice.text);
  else if ('id' in notice)
    alert(t('machine_agent_auth_required'), t(notice.key, { id: notice.id }));
  else alert(t('machine_agent_auth_required'), t(notice.key));
}

const confirmImport = () =>
  confirm({
    title: i18n.t('acp_external_takeover_title'),
    message: i18n.t('acp_external_takeover_body'),
    confirmLabel: i18n.t('acp_external_takeover_action'),
    cancelLabel: i18n.t('cancel'),
  });

const openSession = (id: string) => router.navigate(`/(main)/chat/${encodeURIComponent(id)}`);

function createPhoneTools(machineId: string) {
  const calls = { ...toolCalls(machineId), confirmImport, openSession };
  const tools = createMachineTools(machineId, calls);
  // Not an effect of the screen: a sign-in takes minutes, and may fail after the person has left.
  tools.subscribe(() => {
    const { notice } = tools.getState();
    if (!notice) return;
    tools.dismissNotice();
    if (calls.isCurrent()) say(notice);
  });
  return tools;
}

/** The tools of a machine with this phone's dialogs and router. */
export const useMachineTools = (machineId: string) =>
  useModel(() => createPhoneTools(machineId), [machineId]);
