/**
 * Gives each change a time of its own. A client requests the changes after the time of the last one that it
 * has. It would miss a second change with the same time.
 */
export class Clock {
  private last = 0;

  next(): string {
    this.last = Math.max(Date.now(), this.last + 1);
    return new Date(this.last).toISOString();
  }
}
