/**
 * The settings of a new room. Anybody with an invitation can join without approval, until the owner changes
 * that.
 */
export const newRoom = (name: string) => ({ name, visibility: 'private', joinPolicy: 'open' });
