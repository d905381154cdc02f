import { createStore } from 'zustand/vanilla';
import type { Room, RoomNotificationPreferences, RoomPatch } from '@/model/room/room';
import { publishRoomReplicaRevision } from '@/model/room/roomEvents';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { readable } from '@/model/screen/screenModel';
import { isRoomChanged } from './isRoomChanged';
import { attempt, type RoomChangePorts } from './roomPagePorts';

export type MuteKey = keyof RoomNotificationPreferences;

export interface RoomInfoState {
  /** Shown in place of the room's own until the service has answered. */
  savingMute: Partial<RoomNotificationPreferences> | null;
  /** While its dialog is open. */
  rename: { from: string; text: string; saving: boolean; failed: boolean } | null;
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

/** What every member can do with a room: name it, mute it, leave it, and delete their record of it. */
export function createRoomInfo(roomId: string, ports: Ports) {
  const store = createStore<RoomInfoState>()(() => ({
    savingMute: null,
    rename: null,
    running: null,
  }));
  const { getState, setState } = store;
  const editRename = (edit: Partial<RoomInfoState['rename']>) =>
    setState(({ rename }) => ({ rename: rename && { ...rename, ...edit } }));

  const isChanged = async (changes: Parameters<typeof isRoomChanged>[1]) =>
    isRoomChanged((await ports.getRoom(roomId)).room, changes);

  async function run(running: 'leave' | 'record', action: () => Promise<void>): Promise<void> {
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
        () => ports.updateNotificationPreferences(roomId, savingMute),
        (preferences) => ports.onRoomUpdated({ ...savingMute, ...preferences }),
        () => ports.tell('spaces_notification_save_failed'),
        () => isChanged(savingMute),
      );
      setState({ savingMute: null });
    },

    openRename: (from: string) =>
      setState({ rename: { from, text: from, saving: false, failed: false } }),
    typeName: (text: string) => editRename({ text }),
    closeRename: () => setState(({ rename }) => ({ rename: rename?.saving ? rename : null })),

    async saveName(): Promise<void> {
      const { rename } = getState();
      const name = rename?.text.trim();
      if (!rename || !name || rename.saving) return;
      if (name === rename.from || rename.text === rename.from) return setState({ rename: null });
      editRename({ saving: true, failed: false });
      await attempt(
        ports,
        () => ports.updateRoom(roomId, { name }),
        (patch) => {
          ports.onRoomUpdated({ name, ...patch });
          setState({ rename: null });
        },
        () => editRename({ saving: false, failed: true }),
        () => isChanged({ name }),
      );
    },

    leave: () =>
      run('leave', () =>
        attempt(
          ports,
          () => ports.leaveRoom(roomId),
          ports.onLeft,
          undefined,
          async () => hasLeftRoom((await ports.getRoom(roomId)).room),
        ),
      ),

    deleteRecord: (room: Room) =>
      run('record', () =>
        attempt(
          ports,
          () => ports.deleteRecord(room),
          (outcome) => {
            if (outcome === 'failed') ports.tell('spaces_delete_failed');
            if (outcome === 'removed') ports.onLeft();
            // The conversation lies open beneath this page.
            if (outcome === 'cleared') publishRoomReplicaRevision(roomId, ['summary', 'messages']);
          },
        ),
      ),
  };
}
