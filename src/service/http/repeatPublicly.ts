import { changePublicly } from '@/service/http/httpClient';

/**
 * Sends a change that the service makes only once, without an access token. If there is no answer, the request is
 * sent again, for up to a minute. After a refusal it is not, because the service may count wrong codes.
 */
export function repeatPublicly<Answer extends object>(
  request: Parameters<typeof changePublicly<Answer, 'repeatable'>>[0],
): Promise<Answer> {
  const send = () => changePublicly(request, 'repeatable');
  return changePublicly(send, { find: async (wasRefused) => (wasRefused ? null : send()) });
}
