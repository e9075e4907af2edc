type Field = "panel" | "onboarding";

const keyOf = (field: Field) => `companion-draft:${field}`;

/** Keeps the text of the companion's input fields when the window reloads. */
export const readDraft = (field: Field): string => sessionStorage.getItem(keyOf(field)) ?? "";
export const keepDraft = (field: Field, text: string): void => sessionStorage.setItem(keyOf(field), text);
