import { delay } from '@/model/async/delay';
import { isWithoutAnswer } from '@/model/failure/noAnswer';
import { until } from '@/model/screen/whenever';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { untilOnline } from '@/platform/untilOnline';

/** After this time, a phone lets an app that was in the background use the network again. */
const CONNECTS_WITHIN_MS = 3000;

const isAway = () => getAppActivity() === 'background';

/**
 * Phones break the connections of an app in the background. So if the work gets no answer, and the app was in the background
 * meanwhile, the work is done once more when the person is back. If the app was in front all the time, the failure counts
 * at once, because the person has already waited for the answer.
 */
export async function repeatAfterSleep<Result>(work: () => Promise<Result>): Promise<Result> {
  let wasAway = isAway();
  const endWatch = subscribeAppActivity(() => {
    wasAway ||= isAway();
  });
  try {
    return await work();
  } catch (error) {
    if (!wasAway || !isWithoutAnswer(error)) throw error;
  } finally {
    endWatch();
  }
  await until({ subscribe: subscribeAppActivity }, () => !isAway());
  await delay(CONNECTS_WITHIN_MS);
  await untilOnline();
  return work();
}
