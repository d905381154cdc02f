import { createEventBus } from '@/model/screen/eventBus';
import type { JPush, OpenedNotification, SystemPush } from './types';

/** What the phone is like. A test may put some of it at `globalThis.pushStandIn` before the start. */
export interface PushStandInState {
  permitted: boolean;
  jpushId: string;
  /** Set before the start, this is the notification that started the app. */
  lastOpened: OpenedNotification | null;
  /** The extras of a JPush notification that started the app. */
  jpushLaunch: object | null;
  /** Every number that the icon was given, oldest first. */
  badges: number[];
}

export interface PushStandIn extends PushStandInState {
  deliver(): void;
  open(notification: OpenedNotification): void;
  openThroughJPush(extras: object): void;
}

const received = createEventBus<void>('push received');
const opened = createEventBus<OpenedNotification>('push opened');
const openedThroughJPush = createEventBus<unknown>('JPush opened');

const page = globalThis as { pushStandIn?: Partial<PushStandIn> };

/** No push service reaches a browser: tests, or a developer at the console, play its part. */
export const pushStandIn: PushStandIn = {
  permitted: true,
  jpushId: 'stand-in-jpush-id',
  lastOpened: null,
  jpushLaunch: null,
  badges: [],
  ...page.pushStandIn,
  deliver: received.publish,
  open(notification) {
    pushStandIn.lastOpened = notification;
    opened.publish(notification);
  },
  openThroughJPush: openedThroughJPush.publish,
};
page.pushStandIn = pushStandIn;

export const systemPush: SystemPush = {
  requestPermission: async () => pushStandIn.permitted,
  getToken: async () => 'stand-in-push-token',
  onReceived: received.subscribe,
  onOpened: opened.subscribe,
  takeLastOpened() {
    const { lastOpened } = pushStandIn;
    pushStandIn.lastOpened = null;
    return lastOpened;
  },
  async setBadgeCount(count) {
    pushStandIn.badges.push(count);
    return true;
  },
};

export const jpush: JPush | null = {
  start() {
    if (pushStandIn.jpushLaunch) openedThroughJPush.publish(pushStandIn.jpushLaunch);
    pushStandIn.jpushLaunch = null;
  },
  getRegistrationId: async () => pushStandIn.jpushId,
  setBadgeCount() {},
  onOpened: openedThroughJPush.subscribe,
};
