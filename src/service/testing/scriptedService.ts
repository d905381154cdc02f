import { afterEach, beforeEach, vi } from 'vitest';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useNicknamePrompt } from '@/service/sign-in/nicknameSetup';

interface Reply {
  body: unknown;
  status: number;
  afterMs: number;
}

/**
 * Answers the HTTP calls of every test of a file under fake timers, for models whose timing matters.
 * A call is named like "POST /auth/send-code"; one without a script is answered `{}`.
 */
export function scriptedService() {
  const standing = new Map<string, Reply>();
  const once = new Map<string, Reply[]>();
  const requests: { name: string; request: RequestInit }[] = [];

  async function respond(url: string, request: RequestInit): Promise<Response> {
    const name = `${request.method ?? 'GET'} ${new URL(url).pathname.replace(/^\/api/, '')}`;
    requests.push({ name, request });
    const { body = {}, status, afterMs } = once.get(name)?.shift() ?? standing.get(name) ?? {};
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
    standing.clear();
    once.clear();
    requests.length = 0;
    useNicknamePrompt.getState().prompt?.finish();
    await useAuthStore.getState().logout();
  });

  return {
    requests,
    answer(name: string, body: unknown, status = 200, afterMs = 0): void {
      standing.set(name, { body, status, afterMs });
    },
    /**
     * Each of these answers one request, in the order given. After them, the reply of `answer` is used.
     */
    answerOnce(name: string, body: unknown, status = 200, afterMs = 0): void {
      once.set(name, [...(once.get(name) ?? []), { body, status, afterMs }]);
    },
    names: () => requests.map(({ name }) => name),
    /** Each call's name, and its body when it has one. */
    calls: () =>
      requests.map(({ name, request: { body } }) =>
        body ? [name, JSON.parse(`${body}`)] : [name],
      ),
  };
}
