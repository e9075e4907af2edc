import type * as Monaco from "monaco-editor";
import { useGlobalStore } from "../../core";
import { codeEditorColours } from "./codeEditorColours";

export type CodeEditorModule = typeof Monaco;

/** Editors and diff editors name this theme; it follows the window's. */
export const CODE_EDITOR_THEME = "vantreTheme";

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
  // The editor knows single files and not the project, so most mistakes that it would mark are none.
  const { typescriptDefaults, javascriptDefaults } = monaco.typescript;
  for (const defaults of [typescriptDefaults, javascriptDefaults])
    defaults.setDiagnosticsOptions({
      noSemanticValidation: true,
      noSyntaxValidation: true,
      noSuggestionDiagnostics: true,
    });
  // Nor does it know where else a name is used, so its menu doesn't offer to go there or to rename it.
  const { cssDefaults, lessDefaults, scssDefaults } = monaco.css;
  const elsewhere = { definitions: false, references: false, rename: false };
  for (const defaults of [typescriptDefaults, javascriptDefaults, cssDefaults, lessDefaults, scssDefaults])
    defaults.setModeConfiguration({ ...defaults.modeConfiguration, ...elsewhere });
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
