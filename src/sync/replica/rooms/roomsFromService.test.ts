import { expect, test } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../../local-service/server';

const { userId } = HOME;

test('fetches 250 messages in three pages, and after a restart only the newer messages', async () => {
  const { phone, control, asked } = await startWorld({ manualClock: true });
  const first = 2n ** 64n;
  control.addRoom(userId, { id: 'r', name: 'Plans' }, String(first));
  for (let count = 1; count <= 250; count++) control.addRoomMessage('r', 'Ben', `No. ${count}`);
  const pages = () => asked('GET /rooms/r/messages');
  const page = (bound: string) => `/rooms/r/messages?${bound}&limit=100`;
  const after = (sequence: bigint) => page(`after=${sequence}`);

  await phone.signIn();
  await phone.idle();
  // Leaves out the requests of later passes, which only ask for newer messages.
  const fetched = pages().filter((url) => url !== after(first + 249n));
  expect(fetched).toEqual(
    [first + 250n, first + 150n, first + 50n].map((before) => page(`before=${before}`)),
  );
  expect(await phone.app.db.getRoomMessages(userId, 'r')).toHaveLength(250);

  phone.kill();
  control.addRoomMessage('r', 'Ben', 'missed');
  control.clearRequests();
  await phone.launch();
  await phone.idle();
  expect(pages()[0]).toBe(after(first + 249n));
  control.addRoomMessage('r', 'Ben', 'live');
  await phone.idle();
  const newest = await phone.app.db.getRoomMessages(userId, 'r', { limit: 2 });
  expect(newest).toMatchObject([{ text: 'missed' }, { text: 'live' }]);
  expect(phone.app.getRoomListSnapshot(userId)?.rooms).toMatchObject([
    { latestMessage: { text: 'live' }, unreadCount: 1 },
  ]);
});

test('only the room that the service refuses is removed, and it is not requested again', async () => {
  const { phone, control, asked } = await startWorld({ manualClock: true });
  for (const id of ['kept', 'refused']) {
    control.addRoom(userId, { id, name: id });
    control.addRoomMessage(id, 'Ben', 'Hello');
  }
  await phone.signIn();
  await phone.idle();
  control.forbidRoom('refused');
  control.addRoomMessage('refused', 'Ben', 'Bye');
  await phone.pass(2000);

  expect(phone.app.getRoomListSnapshot(userId)?.rooms).toMatchObject([{ id: 'kept' }]);
  expect(await phone.app.db.getRoomMessages(userId, 'refused')).toEqual([]);
  expect(await phone.app.db.getRoomMessages(userId, 'kept')).toHaveLength(1);
  control.clearRequests();
  await phone.pass(20_000);
  expect(asked('GET /rooms/*')).toEqual([]);
});

test('a slow list of rooms does not overwrite a message that has arrived during the request', async () => {
  const { phone, control } = await startWorld({ manualClock: true });
  for (const id of ['lively', 'quiet']) {
    control.addRoom(userId, { id, name: id });
    control.addRoomMessage(id, 'Ben', 'Hello');
  }
  await phone.signIn();
  await phone.idle();
  const arrive = phone.hold('answer', 'GET /rooms');
  control.changeRoom('quiet', { name: 'renamed' });
  await phone.pass(10);
  control.addRoomMessage('lively', 'Ben', 'Anybody here?');
  await phone.pass(10);
  phone.disturb = ({ name }) => (name.endsWith('/messages') ? 'drop' : 'pass');
  arrive();
  await phone.pass(10);

  phone.setOnline(false);
  await phone.launch();
  await phone.idle();
  expect(phone.app.getRoomListSnapshot(userId)?.rooms).toMatchObject([
    { id: 'lively', latestMessage: { text: 'Anybody here?' } },
    { name: 'renamed' },
  ]);
});

test('notices of the service are marked as read on all devices, unless an agent will not answer', async () => {
  const { phone, control, service } = await startWorld({ manualClock: true });
  control.addRoom(userId, { id: 'silent', name: 'Silent' });
  const join = () => control.addRoomMessage('silent', 'Ben', 'Ben joined', { kind: 'system' });
  const room = () => phone.app.getRoomListSnapshot(userId)?.rooms[0];
  join();
  await phone.signIn();
  await phone.idle();
  join();
  await phone.idle();
  expect(room()).toMatchObject({ lastSequence: '2', unreadCount: 0 });
  await phone.pass(60_000);
  expect(control.rooms(userId)).toMatchObject([{ lastReadSequence: '2' }]);

  phone.setOnline(false);
  await phone.launch();
  await phone.idle();
  expect(room()).toMatchObject({ unreadCount: 0 });
  phone.setOnline(true);
  control.addRoomMessage('silent', 'Ben', 'Hello');
  join();
  await phone.idle();
  expect(room()).toMatchObject({ lastSequence: '4', unreadCount: 1 });

  const readElsewhere = (lastReadSequence: string) =>
    fetch(`${service.url}/rooms/silent/read-state`, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${control.signIn().token}`,
        'content-type': 'application/json',
      },
      body: JSON.stringify({ lastReadSequence }),
    });
  // The person reads the message on another device. After that, somebody else joins.
  await readElsewhere('4');
  await phone.pass(60_000);
  join();
  await phone.idle();
  expect(room()).toMatchObject({ lastSequence: '5', unreadCount: 0 });

  const silence = "Builder's machine is offline and cannot respond to this message.";
  control.addRoomMessage('silent', 'Ben', silence, { kind: 'system' });
  join();
  await phone.pass(60_000);
  expect(room()).toMatchObject({ lastSequence: '7', unreadCount: 1 });
  expect(control.rooms(userId)).toMatchObject([{ lastReadSequence: '5' }]);

  // This time somebody joins before the phone knows that the notice was read.
  await readElsewhere('7');
  join();
  await phone.pass(60_000);
  expect(room()).toMatchObject({ lastSequence: '8', unreadCount: 0 });
});
