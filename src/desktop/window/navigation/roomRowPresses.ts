import { createEventBus } from '@/model/screen/eventBus';

/**
 * Reports the id of a room when the person presses the room's row in the sidebar. If the room is open already,
 * its page then shows the room's own conversation in place of an agent's chat.
 */
export const roomRowPresses = createEventBus<string>('roomRowPresses');
