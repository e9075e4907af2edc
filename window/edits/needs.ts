import type { ComponentType } from "react";
import { createNeeds } from "../core";

export interface EditsNeeds {
  /** From the workspace: the search in the project's files, and its tree. */
  FileSearch: ComponentType;
  FileBrowser: ComponentType;
}

export const { needs, connect: connectEdits } = createNeeds<EditsNeeds>("edits");
