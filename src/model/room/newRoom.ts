/** As it is asked for: whoever holds its invitation may come in, until the owner decides otherwise. */
export const newRoom = (name: string) => ({ name, visibility: 'private', joinPolicy: 'open' });
