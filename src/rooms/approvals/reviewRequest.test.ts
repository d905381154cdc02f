import { expect, test, vi } from 'vitest';
import { serviceUrl, startRoom } from '@/rooms/settings/testing/startRoom';
import { reviewRequest } from './reviewRequest';

vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => serviceUrl() }));

test.each([
  ['reject', 'approved', 'spaces_request_already_joined'],
  ['approve', 'rejected', 'spaces_request_already_over'],
  ['approve', 'approved', null],
  ['reject', 'rejected', null],
] as const)(
  '"%s" for a request that another device has %s: %s',
  async (decision, elsewhere, result) => {
    const { control, ports, apply } = await startRoom();
    const request = apply('1');
    await ports.listPendingJoinRequests('r');
    await ports.reviewJoinRequest('r', request.id, elsewhere === 'approved' ? 'approve' : 'reject');
    expect(await reviewRequest(ports, 'r', request, decision)).toBe(result);
    expect(control.roomMembers('r')).toHaveLength(elsewhere === 'approved' ? 3 : 2);
  },
);

test('a request that is still pending after a refusal was not decided', async () => {
  const { control, ports, apply } = await startRoom();
  const request = apply('1');
  control.next('POST */review', { type: 'refuse', status: 409 });
  await expect(reviewRequest(ports, 'r', request, 'approve')).rejects.toMatchObject({
    status: 409,
  });
});
