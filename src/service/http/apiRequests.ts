import type { ApiRequest } from '@/service/http/httpClient';

/** apiPath`/rooms/${id}`: every value becomes one path segment, whatever it contains. */
export const apiPath = (parts: TemplateStringsArray, ...values: string[]): string =>
  String.raw(parts, ...values.map(encodeURIComponent));

export const jsonRequest = (method: string, body: unknown): ApiRequest => ({
  method,
  body: JSON.stringify(body),
});

/** `body` is the image itself, as a rule a square JPEG. */
export const avatarRequest = (body: BodyInit, contentType: string): ApiRequest => ({
  method: 'PUT',
  headers: { 'Content-Type': contentType },
  body,
});
