import { useRoute } from 'expo-router';

/**
 * The parameters of the screen's address, not yet validated. Use this for a path or a name:
 * `useLocalSearchParams` decodes parameters a second time, and would turn a folder named "a%20b" into "a
 * b".
 */
export const useRouteParams = (): Readonly<Record<string, unknown>> => ({ ...useRoute().params });
