import type { FsDirectoryListing, FsEntry } from '@/model/machine/fsListing';
import * as read from '@/model/read/fields';

const readFsEntry = read.record<FsEntry>({
  name: read.id,
  path: read.id,
  isDir: read.orElse(read.flag, false),
  size: read.count,
  modifiedAt: read.time,
});

export const readFsListing = read.record<FsDirectoryListing>({
  path: read.id,
  entries: read.needed(read.listOf(readFsEntry)),
});
