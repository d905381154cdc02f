export type Fact = string | false | null | undefined;

export const isKnown = (fact: Fact): fact is string => !!fact && fact.trim() !== '';

/** Joins short texts into one line: "Studio · Codex". Missing and blank ones are left out. */
export const joinFacts = (...facts: readonly Fact[]): string => facts.filter(isKnown).join(' · ');
