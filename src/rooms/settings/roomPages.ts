/** The pages of a room's settings. The title of the overview is the room's name. */
const PAGES = {
  overview: { pathname: '/(main)/spaces/details', title: null },
  members: { pathname: '/(main)/spaces/members', title: 'spaces_all_members' },
  invite: { pathname: '/(main)/spaces/invite', title: 'spaces_share_room' },
  manage: { pathname: '/(main)/spaces/manage', title: 'spaces_group_management' },
} as const;

export type RoomPage = keyof typeof PAGES;

export const roomPageHref = (page: RoomPage, roomId: string) => ({
  pathname: PAGES[page].pathname,
  params: { roomId },
});

export const roomPageTitle = (page: RoomPage) => PAGES[page].title;
