import { parseArgs } from 'node:util';
import { startLocalService } from './server';

async function main(): Promise<void> {
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: '4310' },
      host: { type: 'string' },
      folder: { type: 'string' },
      'web-app': { type: 'string' },
      control: { type: 'boolean', default: false },
    },
  });
  const { port, 'web-app': webApp, ...options } = values;
  const service = await startLocalService({ ...options, webApp, port: Number(port), demo: true });
  console.log(`Local service   ${service.url}`);
  console.log('Sign in with    13800138000 and any code of 4 to 6 digits');
  console.log(`Served folder   ${service.folder}`);

  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void service.close().then(() => process.exit(0)));
  }
}

main().catch((error: Error) => {
  console.error(error.message);
  process.exit(1);
});
