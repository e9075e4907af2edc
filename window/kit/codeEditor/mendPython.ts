import type { CodeEditorModule } from "./loadCodeEditor";

const BEGINS_BLOCK =
  /^\s*(?:def|class|for|if|elif|else|while|try|with|finally|except|async|match|case)\b.*:\s*(?:#.*)?$/;

/**
 * Mends the editor's own rules for Python:
 * - They take all that follows a formatted string of several lines for a part of it.
 * - They take the closing brackets of a slice in a formatted string for text, so the opening ones look unmatched.
 * - They indent no new line below one that begins a block and has a comment.
 */
export function mendPython({ languages }: CodeEditorModule): void {
  languages.registerTokensProviderFactory("python", {
    create: async () => {
      const { language } = await import("monaco-editor/languages/definitions/python/python.js");
      const { strings, fStringDetail } = language.tokenizer;
      strings.unshift([/f'''/, "string", "@endDocString"], [/f"""/, "string", "@endDblDocString"]);
      fStringDetail.unshift([/:[^}]*[\])][^}]*/, "identifier"]);
      return language;
    },
  });
  languages.onLanguageEncountered("python", async () => {
    const { conf } = await import("monaco-editor/languages/definitions/python/python.js");
    const action = { indentAction: languages.IndentAction.Indent };
    languages.setLanguageConfiguration("python", {
      ...conf,
      onEnterRules: [{ beforeText: BEGINS_BLOCK, action }],
    });
  });
}
