import { RoomLoadState } from './RoomLoadState';

export interface RoomConversationScreenProps {
  roomId: string;
  /** Whether the host has this conversation on show. */
  readActive?: boolean;
}

/** The group chat of a room. Its host draws the header and keeps clear of the keyboard. */
export function RoomConversationScreen(_: RoomConversationScreenProps) {
  return <RoomLoadState state="loading" retry={() => {}} />;
}
