import { join } from "node:path";

/** Agents put the documents here that they make. The folder is hidden, and lies in the project. */
export const MADE_HERE = join(".vantre", "artifacts");

/** The user's own documents. They can lie anywhere. */
export const OWN_DOCUMENT = /\.(docx?|docm|odt|rtf|xlsx?|xlsm|ods|csv|tsv|pptx?|odp|pdf|md|txt|html?)$/i;
