import type * as Monaco from "monaco-editor";
import { normalizeUiLanguage, type UiLanguage } from "../../../contract";
import { useGlobalStore } from "../../core";
import { i18n } from "../../i18n";
import { codeEditorColours } from "./codeEditorColours";
import { mendPython } from "./mendPython";

export type CodeEditorModule = typeof Monaco;

const THEME = "vantreTheme";

/** The options that all editors and diff editors have in common. */
export const COMMON_EDITOR_OPTIONS = {
  theme: THEME,
  // To know in which class or function the first line stands, the editor would have to load the language's worker. By
  // indentation alone it's wrong after a template string that has text at the start of a line.
  stickyScroll: { enabled: false },
  // Dashes and letters of other scripts aren't marked, since most languages need them. Invisible characters are.
  unicodeHighlight: { ambiguousCharacters: false },
} as const;

let loading: Promise<CodeEditorModule> | undefined;

export function loadCodeEditor(): Promise<CodeEditorModule> {
  loading ??= load().catch((error) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

/** The editor's own texts, in each language that the window has. */
const TEXTS: Record<UiLanguage, () => Promise<unknown>> = {
  en: async () => {},
  de: () => import("monaco-editor/nls/lang/de.js"),
  es: () => import("monaco-editor/nls/lang/es.js"),
  fr: () => import("monaco-editor/nls/lang/fr.js"),
  it: () => import("monaco-editor/nls/lang/it.js"),
  ja: () => import("monaco-editor/nls/lang/ja.js"),
};

async function load(): Promise<CodeEditorModule> {
  // The editor only reads its texts while it's loaded, so another language shows there from the next start.
  await TEXTS[normalizeUiLanguage(i18n.language)]();
  const [monaco, { createEditorWorker }] = await Promise.all([
    import("monaco-editor"),
    import("./editorWorkers"),
  ]);
  const getWorker = (_id: string, label: string) => createEditorWorker(label);
  Object.assign(globalThis, { MonacoEnvironment: { getWorker } });
  mendPython(monaco);
  const { typescriptDefaults, javascriptDefaults } = monaco.typescript;
  const { cssDefaults, lessDefaults, scssDefaults } = monaco.css;
  // The editor only knows single files, so its menu doesn't offer to find or rename a name in the project.
  const elsewhere = { definitions: false, references: false, rename: false };
  for (const defaults of [cssDefaults, lessDefaults, scssDefaults])
    defaults.setModeConfiguration({ ...defaults.modeConfiguration, ...elsewhere });
  // Loading the worker for these two languages takes seconds of processor time, so a file that is only read
  // doesn't load it. Little is missing: most errors that it would report are false, its hints are off, and equal
  // words are highlighted anyway.
  const reading = { diagnostics: false, codeActions: false, inlayHints: false, documentHighlights: false };
  for (const defaults of [typescriptDefaults, javascriptDefaults])
    defaults.setModeConfiguration({ ...defaults.modeConfiguration, ...elsewhere, ...reading });
  // On Linux, the editor's own keys for these commands differ from the program's list of shortcuts.
  const { KeyMod, KeyCode } = monaco;
  for (const [arrow, command, former] of [
    [KeyCode.UpArrow, "editor.action.copyLinesUpAction", "editor.action.insertCursorAbove"],
    [KeyCode.DownArrow, "editor.action.copyLinesDownAction", "editor.action.insertCursorBelow"],
  ] as const) {
    const keybinding = KeyMod.Shift | KeyMod.Alt | arrow;
    monaco.editor.addKeybindingRule({ keybinding, command, when: "editorTextFocus && !editorReadonly" });
    // Without this, the editor's list of commands would still show the key for its former command.
    monaco.editor.addKeybindingRule({ keybinding, command: `-${former}` });
  }
  const defineTheme = () => {
    const isLight = useGlobalStore.getState().theme === "light";
    monaco.editor.defineTheme(THEME, {
      base: isLight ? "vs" : "vs-dark",
      inherit: true,
      ...codeEditorColours(),
    });
  };
  defineTheme();
  // Waits until the document has the new theme, since the editor's colours are read from there.
  useGlobalStore.subscribe(
    ({ theme }) => theme,
    () => queueMicrotask(defineTheme),
  );
  return monaco;
}
