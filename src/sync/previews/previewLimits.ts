/** In bytes. Files that are larger have no preview. This applies to all files, not only to pictures. */
export const IMAGE_PREVIEW_MAX_SIZE = 20 * 1024 * 1024;
/**
 * Still a multiple of three after it was halved some times, so that the base64 texts of whole chunks join without being
 * decoded.
 */
export const IMAGE_PREVIEW_CHUNK_BYTES = 768 * 1024;
