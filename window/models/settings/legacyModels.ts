/** Families of models that are too old for any side work. */
const LEGACY_MODEL_NAME_PARTS = [
  "codex",
  "davinci",
  "curie",
  "babbage",
  "ada",
  "text-davinci",
  "text-curie",
  "text-babbage",
  "text-ada",
  "code-davinci",
  "code-cushman",
];

export const isLegacyModelName = (name: string): boolean =>
  LEGACY_MODEL_NAME_PARTS.some((part) => name.toLowerCase().includes(part));
