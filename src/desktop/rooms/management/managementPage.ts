/**
 * The pages that the room's management on the desktop can show.
 */
export type DesktopRoomManagementPage = 'overview' | 'members' | 'invite' | 'manage';
