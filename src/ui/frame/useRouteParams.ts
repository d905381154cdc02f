import { useRoute } from 'expo-router';

/**
 * The screen's parameters as they were given, still to be read. For those that carry a path or a
 * name: `useLocalSearchParams` decodes them a second time, and makes "a b" of a folder "a%20b".
 */
export const useRouteParams = (): Readonly<Record<string, unknown>> => ({ ...useRoute().params });
