/** The bytes of a square JPEG. */
export type AgentAvatarDraft = Uint8Array<ArrayBuffer>;

export interface AvatarQuestions {
  /** Resolves to null if no picture was chosen. */
  pickAvatar(): Promise<AgentAvatarDraft | null>;
  tellAvatarFailed(error: unknown): void;
}

interface Owner {
  isCurrent(): boolean;
  setBusy(busy: boolean): void;
  /** Null removes the picture; the agent then shows its owner's. */
  apply(picture: AgentAvatarDraft | null): unknown;
}

/** The actions to choose and to remove an agent's picture. Only one runs at a time. */
export function avatarChange(questions: AvatarQuestions, owner: Owner) {
  let isBusy = false;

  async function run(change: () => unknown): Promise<void> {
    if (isBusy || !owner.isCurrent()) return;
    isBusy = true;
    owner.setBusy(true);
    try {
      await change();
    } catch (error) {
      if (owner.isCurrent()) questions.tellAvatarFailed(error);
    } finally {
      isBusy = false;
      owner.setBusy(false);
    }
  }

  return {
    chooseAvatar: () =>
      run(async () => {
        const picture = await questions.pickAvatar();
        if (picture && owner.isCurrent()) await owner.apply(picture);
      }),
    removeAvatar: () => run(() => owner.apply(null)),
  };
}
