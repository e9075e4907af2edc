/** The providers that this test file started. `checkProviders.ts` fails the file for what they found. */
export const started: { problems(): string[] }[] = [];
