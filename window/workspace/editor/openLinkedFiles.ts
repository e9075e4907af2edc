import type * as Monaco from "monaco-editor";
import { openClickedFile } from "../../files";

/** Opens the files that a web page links to. By itself, the editor only opens web addresses. */
export function openLinkedFiles(
  monaco: typeof Monaco,
  codeEditor: Monaco.editor.IStandaloneCodeEditor,
): void {
  const opener = monaco.editor.registerLinkOpener({
    open({ scheme, path, fsPath }) {
      const page = codeEditor.getModel()?.uri;
      // The editor itself goes to places in the same file.
      if (scheme !== "file" || !page || !codeEditor.hasTextFocus() || path === page.path) return false;
      // "/a.css" can stand for "a.css" beside the page, for one in the project's folder, or for the whole path.
      const meant = [`${page.fsPath}/..${path}`, `.${path}`, fsPath];
      void openClickedFile(meant, { isInText: true, wantsText: true });
      return true;
    },
  });
  codeEditor.onDidDispose(() => opener.dispose());
}
