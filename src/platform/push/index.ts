import { createEventBus } from '@/model/screen/eventBus';
import type { JPush, OpenedNotification, SystemPush } from './types';

/**
 * The state of the simulated phone. A test may set parts of it in `globalThis.pushStandIn` before the app
 * starts.
 */
export interface PushStandInState {
  permitted: boolean;
  jpushId: string;
  /** False on an Android phone without a network. */
  canStop: boolean;
  isStopped: boolean;
  /** The notification that has started the app, if a test sets this before the start. */
  lastOpened: OpenedNotification | null;
  /** The extras of a JPush notification that started the app. */
  jpushLaunch: object | null;
  /** All numbers that the app's icon has shown, oldest first. */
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

/**
 * Replaces the push services in a browser. Tests, or a developer in the console, send notifications with
 * it.
 */
export const pushStandIn: PushStandIn = {
  permitted: true,
  jpushId: 'stand-in-jpush-id',
  canStop: true,
  isStopped: false,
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
  hasPermission: async () => pushStandIn.permitted,
  requestPermission: async () => pushStandIn.permitted,
  getToken: async () => 'stand-in-push-token',
  async stop() {
    if (!pushStandIn.canStop) throw new Error('SERVICE_NOT_AVAILABLE');
    pushStandIn.isStopped = true;
  },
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
  stop() {},
  getRegistrationId: async () => pushStandIn.jpushId,
  setBadgeCount() {},
  onOpened: openedThroughJPush.subscribe,
};
