import { createStore } from 'zustand/vanilla';
import type { Room, RoomNotificationPreferences, RoomPatch } from '@/model/room/room';
import { publishRoomReplicaRevision } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { leaveRoom, muteRoom, updateRoom } from './roomChanges';
import { attempt, type RoomChangePorts } from './roomPagePorts';

type MuteKey = keyof RoomNotificationPreferences;

interface RoomInfoState {
  /** The chosen setting, shown instead of the room's until the service has answered. */
  savingMute: Partial<RoomNotificationPreferences> | null;
  running: 'leave' | 'record' | null;
}

interface Ports
  extends RoomChangePorts<
    'updateNotificationPreferences' | 'updateRoom' | 'leaveRoom' | 'getRoom'
  > {
  deleteRecord(room: Room): Promise<'cleared' | 'removed' | 'failed' | 'outdated'>;
  onRoomUpdated(patch: RoomPatch): void;
  onLeft(): void;
}

/** The actions of every member: rename, mute and leave a room, and delete their record of it. */
export function createRoomInfo(roomId: string, ports: Ports) {
  const store = createStore<RoomInfoState>()(() => ({ savingMute: null, running: null }));
  const { getState, setState } = store;

  async function run(running: 'leave' | 'record', action: () => Promise<unknown>): Promise<void> {
    if (getState().running) return;
    setState({ running });
    await action();
    setState({ running: null });
  }

  return {
    ...readable(store),

    async setMuted(key: MuteKey, muted: boolean): Promise<void> {
      if (getState().savingMute) return;
      const savingMute = { [key]: muted };
      setState({ savingMute });
      await attempt(
        ports,
        () => muteRoom(ports, roomId, savingMute),
        (preferences) => ports.onRoomUpdated({ ...savingMute, ...preferences }),
        () => ports.tell('spaces_notification_save_failed'),
      );
      setState({ savingMute: null });
    },

    rename: (name: string): Promise<boolean> =>
      attempt(
        ports,
        () => updateRoom(ports, roomId, { name }),
        (patch) => ports.onRoomUpdated({ name, ...patch }),
        () => {},
      ),

    leave: () => run('leave', () => attempt(ports, () => leaveRoom(ports, roomId), ports.onLeft)),

    deleteRecord: (room: Room) =>
      run('record', () =>
        attempt(
          ports,
          () => ports.deleteRecord(room),
          (outcome) => {
            if (outcome === 'failed') ports.tell('spaces_delete_failed');
            if (outcome === 'removed') ports.onLeft();
            // The room's conversation is open beneath this page and has to reload.
            if (outcome === 'cleared') publishRoomReplicaRevision(roomId, ['summary', 'messages']);
          },
        ),
      ),
  };
}
