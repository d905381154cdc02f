import type { ApiRequest } from '@/service/http/apiCall';

/**
 * Builds a path, for example apiPath`/rooms/${id}`. Each value is encoded, so that a "/" in it does not
 * change the path.
 */
export const apiPath = (parts: TemplateStringsArray, ...values: string[]): string =>
  String.raw(parts, ...values.map(encodeURIComponent));

/** `body` is the image itself, usually a square JPEG. */
export const avatarRequest = (
  body: BodyInit,
  contentType: string,
): Pick<ApiRequest, 'headers' | 'body'> => ({
  headers: { 'Content-Type': contentType },
  body,
});
