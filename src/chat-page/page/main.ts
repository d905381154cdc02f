/** The entry of the script inside the conversation's web view. */
import { listenForCommands, post } from '@/chat-page/page/bridge';
import { createController } from '@/chat-page/page/controller';
import { watchKeys } from '@/chat-page/page/input/keys';
import { metrics, metricsEnabled } from '@/chat-page/page/metrics';
import { pageSettings } from '@/chat-page/page/settings';

const METRICS_EVERY_MS = 60_000;

const scrollRoot = document.getElementById('scroll-root');
const container = document.getElementById('messages');
if (!scrollRoot || !container) throw new Error('The document has no place for the conversation.');

listenForCommands(createController(scrollRoot, container));
if (pageSettings().desktop) watchKeys();
if (metricsEnabled()) setInterval(() => post({ type: 'perfSnapshot', metrics }), METRICS_EVERY_MS);
post({ type: 'ready' });
