import type { Methods } from '../method';

interface PathRequest {
  path: string;
}

/** The files of the served folder. */
export const fileMethods: Methods = {
  'fs.ls': ({ path }: PathRequest, { files }) => files.list(path),

  'fs.read': (
    request: PathRequest & { offset?: number; length?: number; encoding: string },
    { files },
  ) =>
    request.encoding === 'base64'
      ? files.readPart(request.path, request.offset ?? 0, request.length ?? 786_432)
      : files.readWhole(request.path),

  'fs.write': async ({ path, content }: PathRequest & { content: string }, { files }) => ({
    path: await files.write(path, content),
  }),

  'fs.rename': async ({ path, newName }: PathRequest & { newName: string }, { files }) => {
    await files.rename(path, newName);
    return {};
  },
};
