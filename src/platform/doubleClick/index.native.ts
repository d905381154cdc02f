// A phone has no double clicks.
export {};
