import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { AppPageHeader, type AppPageHeaderProps } from './AppPageHeader';

/** For a root tab, and for what is said of a machine: the title tells when the app has lost its connection. */
export function ConnectivityHeader(props: Omit<AppPageHeaderProps, 'connectivityStatus'>) {
  const status = useAppConnectivityStatus();
  return <AppPageHeader showsConnectivityStatus {...props} connectivityStatus={status} />;
}
