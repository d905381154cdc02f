/** With the invitation to a new room, anybody can join without approval, until the owner changes that. */
export const newRoom = (name: string) => ({ name, visibility: 'private', joinPolicy: 'open' });
