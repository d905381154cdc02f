export type MediaType = 'photo' | 'video';

/** Where saved pictures and videos are. */
export type PictureStore = 'library' | 'downloads';
