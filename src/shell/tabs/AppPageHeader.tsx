import { useAppConnectivityStatus } from '@/sync/relay/useAppConnectivityStatus';
import { type AppPageHeaderProps, AppPageHeader as PageHeader } from '@/ui/AppPageHeader';

/** The header of the root tabs: it knows whether the app is connected. */
export function AppPageHeader(props: Omit<AppPageHeaderProps, 'connectivityStatus'>) {
  return <PageHeader {...props} connectivityStatus={useAppConnectivityStatus()} />;
}
