/**
 * Gives every change a different time. A client asks for all changes after the time of the newest change that
 * it has. If another change had the same time, the client would miss that change.
 */
export class Clock {
  private last = 0;

  next(): string {
    this.last = Math.max(Date.now(), this.last + 1);
    return new Date(this.last).toISOString();
  }
}
