import { router } from 'expo-router';
import { useEffect } from 'react';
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

/** The tools of a machine with this phone's dialogs and router. */
export function useMachineTools(machineId: string) {
  const [state, tools] = useModel(
    () => createMachineTools(machineId, { ...toolCalls(machineId), confirmImport, openSession }),
    [machineId],
  );
  const { notice } = state;
  useEffect(() => {
    if (!notice) return;
    say(notice);
    tools.dismissNotice();
  }, [notice, tools]);
  return [state, tools] as const;
}
