/** An uploaded avatar. The URLs are absolute or relative to the service's address. */
export interface ProfileAvatar {
  smallUrl: string;
  mediumUrl: string;
  version?: string | number;
}

export interface AuthUser {
  id: string;
  /** Nickname; may be empty. */
  name: string;
  phone?: string;
  email?: string;
  avatar?: ProfileAvatar | null;
  /** Set on a first sign-in until the person has chosen a nickname. */
  nameSetupRequired?: boolean;
}
