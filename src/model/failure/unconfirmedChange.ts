/**
 * Changes of which nobody can find out whether they were made, once their answer is lost. Each has a text that
 * says where the person can look (`i18n/describeFailure.ts`).
 */
export type UncheckableChange = 'device_sign_in' | 'browser_access';

/** A change was requested, and it is not known whether it was made. It must not be called failed. */
export class UnconfirmedChangeError extends Error {
  override readonly name = 'UnconfirmedChangeError';

  constructor(readonly change?: UncheckableChange) {
    super(change ? `unconfirmed_${change}` : 'unconfirmed');
  }
}

/**
 * Whether it is not known if a change was made. Checks the error's message, because the desktop's host passes on
 * only the message of an error.
 */
export const isUnconfirmed = (error: unknown): boolean =>
  error instanceof Error && /^unconfirmed(_|$)/.test(error.message);

/** The key of the text for a change that has failed. This is `failed`, unless the change may have been made. */
export const failureKey = <Key extends string>(
  error: unknown,
  failed: Key,
): Key | 'failure_unconfirmed' => (isUnconfirmed(error) ? 'failure_unconfirmed' : failed);
