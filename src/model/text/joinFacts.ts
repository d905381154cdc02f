export type Fact = string | false | null | undefined;

export const isKnown = (fact: Fact): fact is string => !!fact && fact.trim() !== '';

/** Facts of one line, with a dot between each two. What is missing or blank brings none. */
export const joinFacts = (...facts: readonly Fact[]): string => facts.filter(isKnown).join(' · ');
