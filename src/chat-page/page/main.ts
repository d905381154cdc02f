/** The entry of the script inside the conversation's web view. */
import '@/chat-page/page/polyfills';
import { listenForCommands, post } from '@/chat-page/page/bridge';
import { createController } from '@/chat-page/page/controller';
import { metrics, metricsEnabled } from '@/chat-page/page/metrics';

const METRICS_EVERY_MS = 60_000;

const scrollRoot = document.getElementById('scroll-root');
const container = document.getElementById('messages');
if (!scrollRoot || !container) throw new Error('The document has no place for the conversation.');

listenForCommands(createController(scrollRoot, container));
if (metricsEnabled()) setInterval(() => post({ type: 'perfSnapshot', metrics }), METRICS_EVERY_MS);
post({ type: 'ready' });
