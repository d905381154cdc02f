/** On a phone, prevents the screen from sleeping and locking, until the next call allows it again. */
export function keepScreenOn(_isOn: boolean): void {}
