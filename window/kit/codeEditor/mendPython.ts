import type { languages } from "monaco-editor";

/**
 * The editor's own rules for Python take all that follows a formatted string of several lines for a part of it. They also take
 * the closing brackets of a slice in a formatted string for text, so the opening ones look unmatched.
 */
export const mendPython = (monaco: { languages: typeof languages }) =>
  monaco.languages.registerTokensProviderFactory("python", {
    create: async () => {
      const { language } = await import("monaco-editor/languages/definitions/python/python.js");
      const { strings, fStringDetail } = language.tokenizer;
      strings.unshift([/f'''/, "string", "@endDocString"], [/f"""/, "string", "@endDblDocString"]);
      fStringDetail.unshift([/:[^}]*[\])][^}]*/, "identifier"]);
      return language;
    },
  });
