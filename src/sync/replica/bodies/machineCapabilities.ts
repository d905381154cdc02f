import type { Machine } from '@/model/machine/machine';
import {
  SESSION_SYNC_DATA_EPOCH,
  SESSION_SYNC_PROTOCOL_VERSION,
} from '@/model/session/sessionSync';

export type ServingMachine = Machine & { daemonInstallationId: string };

export function canServeBodies(machine: Machine | undefined): machine is ServingMachine {
  return (
    !!machine?.online &&
    !!machine.daemonInstallationId &&
    machine.sessionSyncProtocolVersion === SESSION_SYNC_PROTOCOL_VERSION &&
    machine.sessionSyncDataEpoch === SESSION_SYNC_DATA_EPOCH &&
    !!machine.sessionSyncCapabilities?.includes('session_body_replica_v1')
  );
}

export const canStreamBodies = (machine: Machine): machine is ServingMachine =>
  canServeBodies(machine) &&
  !!machine.sessionSyncCapabilities?.includes('session_body_replica_stream_v1');
