import { useSyncExternalStore } from 'react';
import { followMinutes, today } from './minutes';

/** Renders the component again when the day changes. For texts such as "Yesterday" or "Mon". */
export function useToday(): void {
  useSyncExternalStore(followMinutes, today);
}
