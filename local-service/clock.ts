/**
 * The times of changes. No two changes have the same millisecond. A client requests the next page of
 * changes by the time of the last one, and would miss a second change with that time.
 */
export class Clock {
  private last = 0;

  next(): string {
    this.last = Math.max(Date.now(), this.last + 1);
    return new Date(this.last).toISOString();
  }
}
