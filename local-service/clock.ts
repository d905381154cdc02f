/**
 * Times of changes. No two changes share a millisecond: clients page through changes by time,
 * and a tie across a page border would be skipped.
 */
export class Clock {
  private last = 0;

  next(): string {
    this.last = Math.max(Date.now(), this.last + 1);
    return new Date(this.last).toISOString();
  }
}
