/**
 * The times of changes. No two changes have the same millisecond: clients request the changes page by
 * page, by time, and would miss one of two equal ones at the end of a page.
 */
export class Clock {
  private last = 0;

  next(): string {
    this.last = Math.max(Date.now(), this.last + 1);
    return new Date(this.last).toISOString();
  }
}
