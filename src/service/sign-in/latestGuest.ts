import { createStore } from 'zustand/vanilla';
import { connectTabs } from '@/platform/otherTabs';

/**
 * The phone number that was confirmed last in this browser, in whichever tab, to get into a room. All tabs share the
 * guest's cookies, so their requests are now sent as this person. Null if no number was confirmed since this page was
 * opened. The listeners are also called when the same person gets into another room.
 */
export const latestGuest = createStore<{ phone: string | null }>()(() => ({ phone: null }));

const tellOtherTabs = connectTabs<string>('guest', (phone) => latestGuest.setState({ phone }));

/** Call this whenever the service may have changed the guest's cookies. */
export function noteGuest(phone: string): void {
  latestGuest.setState({ phone });
  tellOtherTabs(phone);
}
