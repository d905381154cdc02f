/** A square JPEG. */
export type AgentAvatarDraft = Uint8Array<ArrayBuffer>;

export interface AvatarQuestions {
  /** Null when none was chosen. */
  pickAvatar(): Promise<AgentAvatarDraft | null>;
  tellAvatarFailed(): void;
}

interface Owner {
  isCurrent(): boolean;
  setBusy(busy: boolean): void;
  /** Null: the agent wears its owner's picture again. */
  apply(picture: AgentAvatarDraft | null): unknown;
}

/** Choosing an agent's picture and taking it away, one at a time. */
export function avatarChange(questions: AvatarQuestions, owner: Owner) {
  let isBusy = false;

  async function run(change: () => unknown): Promise<void> {
    if (isBusy || !owner.isCurrent()) return;
    isBusy = true;
    owner.setBusy(true);
    try {
      await change();
    } catch {
      if (owner.isCurrent()) questions.tellAvatarFailed();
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
