type Field = "panel" | "onboarding";

const keyOf = (field: Field) => `companion-draft:${field}`;

/** What stands in a field of the companion's outlives a reload of its window. */
export const readDraft = (field: Field): string => sessionStorage.getItem(keyOf(field)) ?? "";
export const keepDraft = (field: Field, text: string): void => sessionStorage.setItem(keyOf(field), text);
