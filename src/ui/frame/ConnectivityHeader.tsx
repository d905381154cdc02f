import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { AppPageHeader, type AppPageHeaderProps } from './AppPageHeader';

/**
 * A header whose title says when the app has lost its connection. For root tabs and for pages about
 * machines.
 */
export function ConnectivityHeader(props: Omit<AppPageHeaderProps, 'connectivityStatus'>) {
  const status = useAppConnectivityStatus();
  return <AppPageHeader showsConnectivityStatus {...props} connectivityStatus={status} />;
}
