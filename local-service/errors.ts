/** An HTTP request is answered with this status and the body `{"error": code}`. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    code: string,
  ) {
    super(code);
  }
}

/** A request to a machine is answered with `ok: false` and this text. */
export class MachineError extends Error {
  constructor(
    text: string,
    readonly payload?: Record<string, unknown>,
  ) {
    super(text);
  }
}
