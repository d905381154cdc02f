import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { AppPageHeader, type AppPageHeaderProps } from './AppPageHeader';

/** The header of the root tabs: its title says when the app has lost its connection. */
export function ConnectivityHeader(props: Omit<AppPageHeaderProps, 'connectivityStatus'>) {
  const status = useAppConnectivityStatus();
  return <AppPageHeader showsConnectivityStatus {...props} connectivityStatus={status} />;
}
