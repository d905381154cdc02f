import { useRoute } from 'expo-router';

/**
 * The parameters of the screen's address, not yet validated. Use this for values that may contain a "%",
 * such as paths and names. `useLocalSearchParams` would decode them twice: a folder "a%20b" becomes "a b".
 */
export const useRouteParams = (): Readonly<Record<string, unknown>> => ({ ...useRoute().params });
