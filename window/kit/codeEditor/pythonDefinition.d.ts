// The package doesn't declare the types of this module.
declare module "monaco-editor/languages/definitions/python/python.js" {
  import type { languages } from "monaco-editor";

  export const conf: languages.LanguageConfiguration;
  export const language: languages.IMonarchLanguage;
}
