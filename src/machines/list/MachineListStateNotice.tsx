import { useTranslation } from 'react-i18next';
import type { MachineListFailure } from '@/machines/list/machineList';
import { LoadState } from '@/ui/status/LoadState';

interface Props {
  state: MachineListFailure | 'initial-loading';
  /** Above the cards that are held from earlier. */
  compact: boolean;
  onRetry: () => void;
}

export function MachineListStateNotice({ state, ...notice }: Props) {
  const { t } = useTranslation();
  const { compact } = notice;
  switch (state) {
    case 'initial-loading':
      return <LoadState state="loading" text={t('machines_loading')} />;
    case 'forbidden':
      return (
        <LoadState
          state="forbidden"
          title={t('machines_permission_title')}
          text={t('machines_permission_body')}
        />
      );
    case 'offline':
      return (
        <LoadState
          {...notice}
          state="offline"
          title={t(compact ? 'machines_cached_offline_title' : 'machines_offline_title')}
          text={t(compact ? 'machines_cached_offline_body' : 'machines_offline_body')}
        />
      );
    case 'error':
      return (
        <LoadState
          {...notice}
          state="failed"
          title={t('machines_load_failed_title')}
          text={t(compact ? 'machines_cached_load_failed_body' : 'machines_load_failed_body')}
        />
      );
  }
}
