import { randomUUID } from 'node:crypto';
import type { ProfileAvatar } from '@/model/account/authUser';
import { HttpError } from '../errors';

interface Picture {
  type: string;
  bytes: Buffer;
}

/** Uploaded avatars. Every size returns the original picture. */
export class Pictures {
  private readonly pictures = new Map<string, Picture>();

  add(bytes: Buffer, type = 'image/jpeg'): ProfileAvatar {
    const id = randomUUID();
    this.pictures.set(id, { type, bytes });
    return { smallUrl: `/avatars/${id}`, mediumUrl: `/avatars/${id}`, version: 1 };
  }

  get(id: string): Picture {
    const picture = this.pictures.get(id);
    if (!picture) throw new HttpError(404, 'picture_not_found');
    return picture;
  }
}
