import {
  type ProjectFsOpenParams,
  parseProjectFsCloseParams,
  parseProjectFsListParams,
  parseProjectFsOpenParams,
  parseProjectFsReadParams,
} from '@/files/project-fs/projectFsProtocol';
import type { Reader } from '@/model/read/fields';
import type { Daemon } from '../daemon';
import type { Methods } from '../method';
import { type ProjectLeases, rejection } from '../projectLeases';
import type { Caller } from '../streams';

/** Reads a request, and refuses it unless it names one of the caller's projects on this machine. */
const inProject =
  <Request extends ProjectFsOpenParams>(
    parse: Reader<Request>,
    answer: (leases: ProjectLeases, request: Request, workDir: string) => object,
  ) =>
  (params: unknown, { service, projectLeases }: Daemon, { accountId }: Caller) => {
    const request = parse(params);
    if (!request) throw rejection('protocol_error');
    if (service.machine.isViewer(accountId)) throw rejection('permission_denied');
    const workDir = service.projectFolder(accountId, request.projectRef);
    if (!workDir) throw rejection('project_not_found');
    return answer(projectLeases, request, workDir);
  };

export const projectFileMethods: Methods = {
  'project.fs.open': inProject(parseProjectFsOpenParams, (leases, request, workDir) =>
    leases.open(request, workDir),
  ),
  'project.fs.list': inProject(parseProjectFsListParams, (leases, request) => leases.list(request)),
  'project.fs.read': inProject(parseProjectFsReadParams, (leases, request) => leases.read(request)),
  'project.fs.close': inProject(parseProjectFsCloseParams, (leases, request) =>
    leases.close(request),
  ),
};
