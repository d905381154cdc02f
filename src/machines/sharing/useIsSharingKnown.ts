import { useListAnswer } from '@/model/account/listAnswers';

/**
 * Whether it is known with whom machines are shared. The device doesn't store this, so the service has to answer
 * first.
 */
export const useIsSharingKnown = (): boolean => useListAnswer('machines') === 'answered';
