/** In bytes. Files that are larger have no preview. This applies to all files, not only to pictures. */
export const IMAGE_PREVIEW_MAX_SIZE = 20 * 1024 * 1024;
/**
 * The size of the largest chunks. Smaller chunks have a half, a quarter and so on. All these sizes are multiples of three,
 * so that the base64 texts of the chunks join without being decoded.
 */
export const IMAGE_PREVIEW_CHUNK_BYTES = 768 * 1024;
