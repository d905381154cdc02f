import { useRoute } from 'expo-router';

/**
 * The parameters of the screen's address, not yet validated. For paths and names: `useLocalSearchParams`
 * decodes them a second time, and would turn a folder "a%20b" into "a b".
 */
export const useRouteParams = (): Readonly<Record<string, unknown>> => ({ ...useRoute().params });
