import { useTranslation } from 'react-i18next';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { LoadState } from '@/ui/status/LoadState';

interface Props {
  state: 'initial-loading' | 'forbidden' | 'offline' | 'error';
  /** One row above what is held from earlier. */
  compact?: boolean;
  onRetry(): void;
}

const looks = {
  forbidden: { icon: 'lock-closed-outline', tone: 'error', role: undefined },
  offline: { icon: 'cloud-offline-outline', tone: 'tertiary', role: undefined },
  error: { icon: 'warning-outline', tone: 'error', role: 'alert' },
} as const;

const words = {
  forbidden: {
    full: ['machines_permission_title', 'machines_permission_body'],
    compact: ['machines_permission_title', 'machines_permission_body'],
  },
  offline: {
    full: ['machines_offline_title', 'machines_offline_body'],
    compact: ['machines_cached_offline_title', 'machines_cached_offline_body'],
  },
  error: {
    full: ['machines_load_failed_title', 'machines_load_failed_body'],
    compact: ['machines_load_failed_title', 'machines_cached_load_failed_body'],
  },
} as const;

/** What has become of the account's list of machines. */
export function DesktopMachineListState({ state, compact = false, onRetry }: Props) {
  const { t } = useTranslation();
  if (state === 'initial-loading') {
    return <LoadState compact={compact} state="loading" text={t('machines_loading')} />;
  }
  const { icon, tone, role } = looks[state];
  const [title, body] = words[state][compact ? 'compact' : 'full'];
  return (
    <DesktopStateCard
      compact={compact}
      role={role}
      icon={icon}
      iconTone={tone}
      title={t(title)}
      body={t(body)}
    >
      {state !== 'forbidden' && (
        <DesktopMachineAction compact label={t('retry')} onPress={onRetry} />
      )}
    </DesktopStateCard>
  );
}
