import { expect, test, vi } from 'vitest';
import { useAuthStore } from '@/service/sign-in/authStore';
import { runStartUp } from '@/shell/startUp';

const writing = vi.hoisted(() => [{ hydrate: vi.fn() }, { hydrate: vi.fn() }]);

vi.mock('@/service/sign-in/installation', () => ({
  hydrateInstallationId: () => Promise.reject('disk'),
}));
vi.mock('@/storage/documents/unsentWriting', () => ({ UNSENT_WRITING: writing }));

test.each(['the unsent messages', 'the sign-in'])(
  'after a failed step the app still waits for %s',
  async (slowStep) => {
    vi.useFakeTimers();
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const loading = (step: string) => () =>
      new Promise<void>((resolve) => setTimeout(resolve, step === slowStep ? 5000 : 0));
    writing[0]?.hydrate.mockRejectedValue('unreadable');
    writing[1]?.hydrate.mockImplementation(loading('the unsent messages'));
    useAuthStore.setState({ loadFromStorage: loading('the sign-in') });

    const ended = vi.fn();
    void runStartUp().then(ended);
    await vi.advanceTimersByTimeAsync(4999);
    expect(ended).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(ended).toHaveBeenCalled();
    expect(warn.mock.calls).toEqual([['App startup hydration failed', 'disk']]);
    warn.mockRestore();
    vi.useRealTimers();
  },
);
