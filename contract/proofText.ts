/** What a host signs to prove itself to a page of its own. */
export const proofText = (origin: string, challenge: string): string => `${origin} ${challenge}`;
