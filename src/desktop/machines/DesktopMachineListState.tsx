import { useTranslation } from 'react-i18next';
import { describeListFailure } from '@/machines/list/describeListFailure';
import type { MachineListFailure } from '@/machines/list/machineList';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { LoadState } from '@/ui/status/LoadState';

interface Props {
  state: MachineListFailure | 'initial-loading';
  /** Shows the state in a single row, above the machines that are already known. */
  compact?: boolean;
  onRetry(): void;
}

const looks = {
  forbidden: { icon: 'lock-closed-outline', tone: 'error', role: undefined },
  offline: { icon: 'cloud-offline-outline', tone: 'tertiary', role: undefined },
  error: { icon: 'warning-outline', tone: 'error', role: 'alert' },
} as const;

/** Explains why the list of machines is missing or outdated. */
export function DesktopMachineListState({ state, compact = false, onRetry }: Props) {
  const { t } = useTranslation();
  if (state === 'initial-loading') {
    return <LoadState compact={compact} state="loading" text={t('machines_loading')} />;
  }
  const { icon, tone, role } = looks[state];
  const { title, text } = describeListFailure(state, compact, t);
  return (
    <DesktopStateCard
      compact={compact}
      role={role}
      icon={icon}
      iconTone={tone}
      title={title}
      body={text}
    >
      {state !== 'forbidden' && (
        <DesktopMachineAction compact label={t('retry')} onPress={onRetry} />
      )}
    </DesktopStateCard>
  );
}
