import { afterEach, beforeEach, vi } from 'vitest';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useNicknamePrompt } from '@/service/sign-in/nicknameSetup';

interface Reply {
  body: unknown;
  status: number;
  afterMs: number;
}

/**
 * Answers all HTTP requests in the tests of a file. Uses fake timers, for models whose timing matters. A
 * request has a name such as "POST /auth/send-code". If no answer is set for a name, the answer is `{}`.
 */
export function scriptedService() {
  const replies = new Map<string, Reply>();
  const once = new Map<string, Reply[]>();
  const requests: { name: string; request: RequestInit }[] = [];

  async function respond(url: string, request: RequestInit): Promise<Response> {
    const name = `${request.method ?? 'GET'} ${new URL(url).pathname.replace(/^\/api/, '')}`;
    requests.push({ name, request });
    const { body = {}, status, afterMs } = once.get(name)?.shift() ?? replies.get(name) ?? {};
    if (afterMs) await new Promise((resolve) => setTimeout(resolve, afterMs));
    return new Response(JSON.stringify(body), { status });
  }

  beforeEach(() => {
    vi.useFakeTimers();
    vi.stubGlobal('fetch', respond);
  });
  afterEach(async () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    replies.clear();
    once.clear();
    requests.length = 0;
    useNicknamePrompt.getState().prompt?.finish();
    await useAuthStore.getState().logout();
  });

  return {
    requests,
    answer(name: string, body: unknown, status = 200, afterMs = 0): void {
      replies.set(name, { body, status, afterMs });
    },
    /**
     * Sets the answer for one request only. Several calls set the answers for several requests, in this
     * order. After them, the reply of `answer` is used again.
     */
    answerOnce(name: string, body: unknown, status = 200, afterMs = 0): void {
      once.set(name, [...(once.get(name) ?? []), { body, status, afterMs }]);
    },
    names: () => requests.map(({ name }) => name),
    /** The name of each request, and its body if there is one. */
    calls: () =>
      requests.map(({ name, request: { body } }) =>
        body ? [name, JSON.parse(`${body}`)] : [name],
      ),
  };
}
