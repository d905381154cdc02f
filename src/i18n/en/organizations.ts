/** Organizations, their members and their machines. */
export const organizations = {
  // Members and roles
  organization_member_unnamed: 'Unnamed member',
} as const;
