/** On iOS a pushed screen can be swiped away from anywhere; Android has its own way back. */
export const getIOSFullScreenBackGestureOptions = (platform: string) =>
  platform === 'ios'
    ? { gestureEnabled: true, fullScreenGestureEnabled: true, animationMatchesGesture: true }
    : {};

export const getChatGestureOptions = getIOSFullScreenBackGestureOptions;

/** A room pages sideways, so only the edge leads back, and only while nothing blocks that. */
export const getRoomWorkspaceBackGestureOptions = (platform: string, blocker?: string | null) => ({
  gestureEnabled: platform === 'ios' && !blocker,
  fullScreenGestureEnabled: false,
  animationMatchesGesture: true,
});

export const SESSION_SWIPEABLE_BACK_GESTURE_OFFSET = 9999;
export const SESSION_SWIPEABLE_CLOSE_GESTURE_OFFSET = 10;

/** A drag to the right belongs to the back gesture, unless it closes a row's open actions. */
export const getSessionSwipeableLeftDragOffset = (open: boolean): number =>
  open ? SESSION_SWIPEABLE_CLOSE_GESTURE_OFFSET : SESSION_SWIPEABLE_BACK_GESTURE_OFFSET;
