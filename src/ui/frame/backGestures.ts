/** On iOS, a swipe from anywhere on the screen goes back. Android has its own back gesture. */
export const getIOSFullScreenBackGestureOptions = (platform: string) =>
  platform === 'ios'
    ? { gestureEnabled: true, fullScreenGestureEnabled: true, animationMatchesGesture: true }
    : {};

export const getChatGestureOptions = getIOSFullScreenBackGestureOptions;

/**
 * The pages of a room are swiped sideways, so only a swipe from the edge goes back. With a `blocker`, no
 * swipe does.
 */
export const getRoomWorkspaceBackGestureOptions = (platform: string, blocker?: string | null) => ({
  gestureEnabled: platform === 'ios' && !blocker,
  fullScreenGestureEnabled: false,
  animationMatchesGesture: true,
});

export const SESSION_SWIPEABLE_BACK_GESTURE_OFFSET = 9999;
export const SESSION_SWIPEABLE_CLOSE_GESTURE_OFFSET = 10;

/**
 * How far a row must be dragged to the right before it reacts. A closed row never does, so that the drag
 * goes back. An open row hides its actions.
 */
export const getSessionSwipeableLeftDragOffset = (open: boolean): number =>
  open ? SESSION_SWIPEABLE_CLOSE_GESTURE_OFFSET : SESSION_SWIPEABLE_BACK_GESTURE_OFFSET;
