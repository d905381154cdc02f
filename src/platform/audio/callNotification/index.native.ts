import { AudioManager, RecordingNotificationManager as notification } from 'react-native-audio-api';
import { endAll } from '@/model/screen/whenever';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { os } from '@/platform/os';
import type { OpenCallNotification } from './types';

/**
 * Without this notification, Android silences the microphone soon after the screen is locked. An iPhone
 * needs no notification: the system itself shows that the app listens.
 */
export const openCallNotification: OpenCallNotification = (texts, call) => {
  if (os !== 'android') return { update() {}, close() {} };

  let isClosed = false;

  async function show() {
    const isAllowed = (await AudioManager.checkRecordingPermissions()) === 'Granted';
    // Android ends an app that opens such a notification from the background, or without permission for the
    // microphone. The notification then opens when the person returns to the app. Answering the system's question
    // for the permission also counts as a return.
    if (isClosed || !isAllowed || getAppActivity() !== 'active') return;
    const options = {
      title: texts.title,
      contentText: texts.text,
      pauseActionTitle: texts.mute,
      resumeActionTitle: texts.unmute,
      paused: call.isMuted(),
      smallIconResourceName: 'notification_icon',
    };
    await notification.show(options);
  }
  const update = () => void show().catch(() => {});

  const muting = notification.addEventListener('recordingNotificationPause', () =>
    call.setMuted(true),
  );
  const unmuting = notification.addEventListener('recordingNotificationResume', () =>
    call.setMuted(false),
  );
  const close = endAll(
    () => {
      isClosed = true;
      notification.hide().catch(() => {});
    },
    () => muting.remove(),
    () => unmuting.remove(),
    subscribeAppActivity(update),
  );
  update();
  return { update, close };
};
