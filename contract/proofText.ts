/** The text that a host signs to prove its identity to its own page. */
export const proofText = (origin: string, challenge: string): string => `${origin} ${challenge}`;
