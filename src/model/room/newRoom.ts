/** Whoever holds the invitation to a new room may come in, until its owner decides otherwise. */
export const newRoom = (name: string) => ({ name, visibility: 'private', joinPolicy: 'open' });
