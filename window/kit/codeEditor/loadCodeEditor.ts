import type * as Monaco from "monaco-editor";
import { useGlobalStore } from "../../core";
import { codeEditorColours } from "./codeEditorColours";

export type CodeEditorModule = typeof Monaco;

/** Editors and diff editors name this theme; it follows the window's. */
export const CODE_EDITOR_THEME = "vantreTheme";

/**
 * The lines above that stay in view are chosen by their indentation. By itself, the editor would load the thread that
 * knows the language for this.
 */
export const STICKY_BY_INDENTATION = { defaultModel: "indentationModel" } as const;

let loading: Promise<CodeEditorModule> | undefined;

/** The code editor component, loaded on first use. */
export function loadCodeEditor(): Promise<CodeEditorModule> {
  loading ??= load().catch((error) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

async function load(): Promise<CodeEditorModule> {
  const [monaco, { createEditorWorker }] = await Promise.all([
    import("monaco-editor"),
    import("./editorWorkers"),
  ]);
  const getWorker = (_id: string, label: string) => createEditorWorker(label);
  Object.assign(globalThis, { MonacoEnvironment: { getWorker } });
  const { typescriptDefaults, javascriptDefaults } = monaco.typescript;
  const { cssDefaults, lessDefaults, scssDefaults } = monaco.css;
  // The editor knows single files and not the project: it can't tell where else a name is used, so its menu doesn't
  // offer to go there or to rename it.
  const elsewhere = { definitions: false, references: false, rename: false };
  for (const defaults of [cssDefaults, lessDefaults, scssDefaults])
    defaults.setModeConfiguration({ ...defaults.modeConfiguration, ...elsewhere });
  // Loading the thread that knows these two and all that browsers offer takes a processor for seconds. So a file that
  // is only read gets along without it: most mistakes that it would mark are none, its hints are off, and the same
  // words are marked as in every other language.
  const reading = { diagnostics: false, codeActions: false, inlayHints: false, documentHighlights: false };
  for (const defaults of [typescriptDefaults, javascriptDefaults])
    defaults.setModeConfiguration({ ...defaults.modeConfiguration, ...elsewhere, ...reading });
  // On Linux the editor has other keys for these than the list of shortcuts names.
  const { KeyMod, KeyCode } = monaco;
  for (const [arrow, command, former] of [
    [KeyCode.UpArrow, "editor.action.copyLinesUpAction", "editor.action.insertCursorAbove"],
    [KeyCode.DownArrow, "editor.action.copyLinesDownAction", "editor.action.insertCursorBelow"],
  ] as const) {
    const keybinding = KeyMod.Shift | KeyMod.Alt | arrow;
    monaco.editor.addKeybindingRule({ keybinding, command, when: "editorTextFocus && !editorReadonly" });
    // Without this, the editor's list of commands would go on naming the key's former command.
    monaco.editor.addKeybindingRule({ keybinding, command: `-${former}` });
  }
  const defineTheme = () => {
    const isLight = useGlobalStore.getState().theme === "light";
    monaco.editor.defineTheme(CODE_EDITOR_THEME, {
      base: isLight ? "vs" : "vs-dark",
      inherit: true,
      ...codeEditorColours(),
    });
  };
  defineTheme();
  // Waits until the document has taken the new theme, whose colours the editor gets.
  useGlobalStore.subscribe(
    ({ theme }) => theme,
    () => queueMicrotask(defineTheme),
  );
  return monaco;
}
