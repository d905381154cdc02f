import { createListeners } from '@/model/screen/eventBus';

const interruptions = createListeners<string>();

/** Adds a listener for the start of a call, which ends a dictation. Returns the function that removes it. */
export const subscribeVoiceInputInterruption = interruptions.subscribe;

export const notifyVoiceInputInterruption = interruptions.publish;
