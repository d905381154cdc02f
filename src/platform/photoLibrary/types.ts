export type MediaType = 'photo' | 'video';
