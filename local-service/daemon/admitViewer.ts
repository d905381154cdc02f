import { sep } from 'node:path';
import { renderMarkdown } from '@/chat-page/page/markdown/markdown';
import { decodeHtmlEntity } from '@/files/preview/decodeHtmlEntity';
import { envelopeToChatMessage } from '@/model/message/chatMessage';
import {
  isLocalResourceHref,
  resolveFilePath,
  resolveResourcePath,
} from '@/model/message/localResource';
import type { MessageEnvelope } from '@/model/message/messagePayload';
import { MachineError } from '../errors';
import type { Daemon } from './daemon';
import type { Caller } from './streams';

/** The folder for the zips of one account. */
export const archivesOf = ({ accountId }: Caller) => `~/.archives/${accountId}`;

/** Requests that give an agent instructions. With them, a viewer could do anything on the machine. */
const INSTRUCTING = /^(chat\.enqueue|chat\.queue\.edit|agent\.permission\.respond)$/;

/**
 * Checks a request of an account that may only view the machine. Changes are refused. The account may
 * read the folders of its sessions, the files that their messages link to, and its own zips, whatever
 * "rootPath" the request names.
 * Returns the request with the real path of its file.
 */
export async function admitViewer(
  daemon: Daemon,
  method: string,
  request: Record<string, unknown>,
  caller: Caller,
): Promise<Record<string, unknown>> {
  if (INSTRUCTING.test(method)) throw new MachineError('permission denied');
  if (!method.startsWith('fs.')) return request;
  const isReading = ['fs.ls', 'fs.read', 'fs.archive.zip'].includes(method);
  if (!isReading || typeof request.path !== 'string') throw new MachineError('permission denied');

  const { files, service } = daemon;
  // Links are followed before the check. If nothing exists at a path, the path itself is checked.
  const locate = (path: string) => files.locate(path).catch(() => files.absolute(path));
  const path = await locate(request.path);
  const sessions = service.sessionsFor(caller.accountId);
  for (const folder of [archivesOf(caller), ...sessions.map(({ workDir }) => workDir)]) {
    if ((path + sep).startsWith((await locate(folder)) + sep)) return { ...request, path };
  }
  for (const { id, workDir } of method === 'fs.read' ? sessions : []) {
    const messages = daemon.openSession(id).conversation.messages();
    for (const linked of messages.flatMap((message) => linkedPaths(message, workDir))) {
      if ((await locate(linked)) === path) return { ...request, path };
    }
  }
  throw new MachineError('permission denied: outside the shared conversation');
}

/** All files that a press in a message can open. */
function linkedPaths(message: MessageEnvelope, workDir: string): string[] {
  const { content, attachments = [] } = envelopeToChatMessage(message);
  const links = renderMarkdown(content).matchAll(/ (?:href|data-resource-path)="([^"]*)"/g);
  return [
    ...attachments.map(({ path }) => resolveFilePath(path, workDir)),
    ...Array.from(links, ([, link = '']) => decodeHtmlEntity(link))
      .filter(isLocalResourceHref)
      .map((link) => resolveResourcePath(link, workDir)),
  ];
}
