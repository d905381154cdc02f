import { createListeners } from '@/model/screen/eventBus';

const interruptions = createListeners<string>();

/** How a call that starts ends a dictation. Gives the function that removes the listener. */
export const subscribeVoiceInputInterruption = interruptions.subscribe;

/** Tells exactly those who listen now, whoever comes or goes meanwhile. */
export const notifyVoiceInputInterruption = interruptions.publish;
