import type { ImageAction } from '@/platform/images/types';

const avatarPalette = [
  '#2563EB',
  '#7C3AED',
  '#DB2777',
  '#DC2626',
  '#D97706',
  '#059669',
  '#0891B2',
] as const;

/** The same text has the same colour on every screen and every device. */
export function stableAvatarColor(text: string): string {
  let hash = 0;
  // An emoji consists of two code units, but only the first one counts here.
  for (const character of text) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) | 0;
  return avatarPalette[Math.abs(hash) % avatarPalette.length] ?? avatarPalette[0];
}

/** The first character of a name, which may be a whole emoji. "?" for a blank name. */
export const avatarInitial = (name: string): string => [...name.trim()][0]?.toUpperCase() ?? '?';

export function resolveProfileAvatarUrl(
  url: string,
  apiBaseUrl: string,
  version?: string | number | null,
): string {
  const absolute = /^https?:\/\//i.test(url)
    ? url
    : `${apiBaseUrl.replace(/\/+$/, '')}/${url.replace(/^\/+/, '')}`;
  if (!version) return absolute;
  return `${absolute}${absolute.includes('?') ? '&' : '?'}v=${encodeURIComponent(version)}`;
}

const largestAvatarSide = 1024;

/** Cuts the middle square out of a picture and makes it small enough to upload. */
export function buildSquareAvatarActions(width = 0, height = 0): ImageAction[] {
  const side = Math.min(width, height);
  if (!(side > 0)) return [];
  const crop = {
    originX: Math.floor((width - side) / 2),
    originY: Math.floor((height - side) / 2),
    width: side,
    height: side,
  };
  if (side <= largestAvatarSide) return [{ crop }];
  return [{ crop }, { resize: { width: largestAvatarSide, height: largestAvatarSide } }];
}

export type AvatarVariant = 'identity' | 'group-tile';

/** Tiles inside a room's group avatar have square corners. */
export const avatarBorderRadius = (size: number, variant: AvatarVariant = 'identity'): number =>
  variant === 'group-tile' ? 0 : Math.round(size * 0.18);
