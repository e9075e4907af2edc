import type { editor, IPosition } from "monaco-editor";
import { getProjectStorageItem, setProjectStorageItem } from "../../core";
import { lastingPath } from "../../files";

/** The caret and scroll position in each file of a project, by its lasting path, with the newest last. */
type Places = Record<string, editor.ICodeEditorViewState>;

const KEY = "editorPlaces";
const MOST_KEPT = 50;

const readPlaces = (projectPath: string) =>
  Object.entries(getProjectStorageItem<Places>(projectPath, KEY) ?? {});

export const placeIn = (projectPath: string, path: string): editor.ICodeEditorViewState | null =>
  readPlaces(projectPath).find(([name]) => name === lastingPath(projectPath, path))?.[1] ?? null;

/** Stores the caret and scroll position, for the next window that shows the file. */
export function keepPlace(
  projectPath: string,
  path: string,
  place: editor.ICodeEditorViewState | null,
): void {
  if (!place) return;
  const name = lastingPath(projectPath, path);
  const others = readPlaces(projectPath).filter(([other]) => other !== name);
  setProjectStorageItem(
    projectPath,
    KEY,
    Object.fromEntries([...others, [name, place] as const].slice(-MOST_KEPT)),
  );
}

/** Call this when a file has changed that no editor shows. `move` returns where a place in its text is now. */
export function movePlace(projectPath: string, path: string, move: (position: IPosition) => IPosition): void {
  const place = placeIn(projectPath, path);
  if (!place) return;
  const { cursorState, viewState } = place;
  keepPlace(projectPath, path, {
    ...place,
    cursorState: cursorState.map((caret) => ({
      ...caret,
      selectionStart: move(caret.selectionStart),
      position: move(caret.position),
    })),
    viewState: { ...viewState, firstPosition: move(viewState.firstPosition) },
  });
}
