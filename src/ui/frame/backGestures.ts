/** On iOS, a swipe from anywhere on the screen goes back. Android has its own back gesture. */
export const getIOSFullScreenBackGestureOptions = (platform: string) =>
  platform === 'ios'
    ? { gestureEnabled: true, fullScreenGestureEnabled: true, animationMatchesGesture: true }
    : {};

export const getChatGestureOptions = getIOSFullScreenBackGestureOptions;

/**
 * In a room, a swipe to the side changes the page. Therefore only a swipe from the edge of the screen goes
 * back. While a session is open inside the room, `blocker` is its id, and no swipe goes back.
 */
export const getRoomWorkspaceBackGestureOptions = (platform: string, blocker?: string | null) => ({
  gestureEnabled: platform === 'ios' && !blocker,
  fullScreenGestureEnabled: false,
  animationMatchesGesture: true,
});

export const SESSION_SWIPEABLE_BACK_GESTURE_OFFSET = 9999;
export const SESSION_SWIPEABLE_CLOSE_GESTURE_OFFSET = 10;

/**
 * How far a session's row must be dragged to the right before the row moves. If the row was swiped open before
 * (`open`), the drag closes it. Otherwise the row never moves, so that the swipe opens the previous screen.
 */
export const getSessionSwipeableLeftDragOffset = (open: boolean): number =>
  open ? SESSION_SWIPEABLE_CLOSE_GESTURE_OFFSET : SESSION_SWIPEABLE_BACK_GESTURE_OFFSET;
