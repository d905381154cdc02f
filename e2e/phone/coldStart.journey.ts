import { test } from 'vitest';
import { addSession } from '../support/shell';
import { phones, platforms } from './phones';

const openPhone = phones();

test.each(platforms)(
  '%s: a link and a pressed notification start the app at their screen, and open it in the running app',
  async (platform) => {
    const phone = await openPhone(platform, {
      signedIn: true,
      url: 'vantorel:///chat/s1',
      arrange: (control) => {
        addSession(control);
        control.addRoom(control.signIn().user.id, { id: 'r1', name: 'Team' });
      },
    });
    await (await phone.webPage()).getByText('Done.').waitFor();

    await phone.restart({ notification: { id: 'n1', data: { roomId: 'r1' } } });
    await phone.see('room-screen');

    phone.openNotification({ id: 'n2', data: { sessionId: 's1' } });
    await (await phone.webPage()).getByText('Done.').waitFor();

    phone.openUrl('/profile');
    await phone.see('settings-account');
    phone.openNotification({ id: 'n3', data: { roomId: 'r1' } });
    await phone.see('room-screen');
  },
);
