import { pickDocuments } from '@/platform/pickers';
import {
  buildRoomPickedDocument,
  type RoomAttachmentSource,
} from '@/rooms/attachments/roomAttachmentSource';

export const pickGuestRoomFiles = async (types?: string[]): Promise<RoomAttachmentSource[]> =>
  (await pickDocuments(types)).map(buildRoomPickedDocument);
