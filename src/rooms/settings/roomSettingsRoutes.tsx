import { RoomSettingsScreen } from './RoomSettingsScreen';

export const RoomDetailsRoute = () => <RoomSettingsScreen page="overview" />;
export const RoomInviteRoute = () => <RoomSettingsScreen page="invite" />;
export const RoomManageRoute = () => <RoomSettingsScreen page="manage" />;
export const RoomMembersRoute = () => <RoomSettingsScreen page="members" />;
