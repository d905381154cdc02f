import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import type { LocalService } from '../../local-service/server';

/**
 * "open": everything gets through. "silent": the device can connect, but never gets an answer. "broken":
 * every connection breaks.
 */
type LineState = 'open' | 'silent' | 'broken';

/**
 * Gives one device its own address for a service, so that a test can disturb only this device's connection.
 */
export async function serviceLine(service: LocalService) {
  let state: LineState = 'open';
  const ends = new Set<Socket>();
  const keep = (end: Socket) => {
    ends.add(end);
    end.on('error', () => {}).on('close', () => ends.delete(end));
    return end;
  };
  const server = createServer((device) => {
    keep(device);
    if (state === 'broken') device.destroy();
    if (state !== 'open') return;
    const remote = keep(connect(service.port, '127.0.0.1'));
    device.pipe(remote).pipe(device);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;

  /** Changes the state. Existing connections are closed, so that none keeps the old state. */
  function setState(next: LineState): void {
    state = next;
    for (const end of ends) end.destroy();
  }

  return {
    service: { ...service, port, url: `http://127.0.0.1:${port}` } satisfies LocalService,
    setState,
    close() {
      setState('broken');
      server.close();
    },
  };
}
