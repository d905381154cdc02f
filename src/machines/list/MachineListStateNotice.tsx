import { useTranslation } from 'react-i18next';
import { describeListFailure } from '@/machines/list/describeListFailure';
import type { MachineListFailure } from '@/machines/list/machineList';
import { LoadState } from '@/ui/status/LoadState';

interface Props {
  state: MachineListFailure | 'initial-loading';
  /** Whether the notice is shown above the stored machines. */
  compact: boolean;
  onRetry: () => void;
}

export function MachineListStateNotice({ state, compact, onRetry }: Props) {
  const { t } = useTranslation();
  if (state === 'initial-loading') {
    return <LoadState state="loading" text={t('machines_loading')} />;
  }
  const words = describeListFailure(state, compact, t);
  if (state === 'forbidden') return <LoadState state="forbidden" {...words} />;
  return (
    <LoadState
      state={state === 'offline' ? 'offline' : 'failed'}
      compact={compact}
      onRetry={onRetry}
      {...words}
    />
  );
}
