import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import {
  $getRoot,
  CLEAR_HISTORY_COMMAND,
  HISTORY_MERGE_TAG,
  type LexicalEditor,
  SKIP_DOM_SELECTION_TAG,
} from "lexical";
import { useEffect, useLayoutEffect, useRef } from "react";
import { isText } from "../../../keyboard";
import { caretOffsetInText, setEditorTokenText } from "../editorText";

export interface ContentPluginProps {
  /** the text as the parent has it */
  value: string;
  /** the stored state of the editor */
  initialStateJSON?: string | null;
  onChange(text: string, caretOffset: number): void;
  onStateChange?(stateJSON: string, text: string): void;
}

const textOf = (editor: LexicalEditor): string => editor.read(() => $getRoot().getTextContent());

/** Keeps the editor's content and the parent's text in sync. */
export function ContentPlugin({ value, initialStateJSON, ...callbacks }: ContentPluginProps): null {
  const [editor] = useLexicalComposerContext();
  const listeners = useRef(callbacks);
  listeners.current = callbacks;
  const reported = useRef<string>(undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only the initial content counts
  useLayoutEffect(() => {
    restoreContent(editor, value, initialStateJSON);
    reported.current = value;
    return editor.registerUpdateListener(({ editorState, dirtyElements, dirtyLeaves }) => {
      const { text, caret } = editorState.read(
        () => ({ text: $getRoot().getTextContent(), caret: caretOffsetInText() }),
        { editor },
      );
      reported.current = text;
      listeners.current.onChange(text, caret);
      if (dirtyElements.size > 0 || dirtyLeaves.size > 0)
        listeners.current.onStateChange?.(JSON.stringify(editorState), text);
    });
  }, [editor]);

  useEffect(() => {
    // Setting a text that the editor has just reported would move the caret.
    if (value === reported.current || value === textOf(editor)) return;
    reported.current = value;
    // Setting the caret would take the focus from another field or an open dialog.
    const root = editor.getRootElement();
    const focused = document.activeElement;
    const isElsewhere = focused !== root && (isText(focused) || focused?.closest("[aria-modal]") != null);
    editor.update(
      () => {
        setEditorTokenText(value);
        $getRoot().selectEnd();
      },
      { discrete: true, tag: isElsewhere ? SKIP_DOM_SELECTION_TAG : undefined },
    );
    if (isElsewhere) root?.addEventListener("focus", () => editor.focus(), { once: true });
    if (!value) editor.dispatchCommand(CLEAR_HISTORY_COMMAND, undefined);
  }, [editor, value]);

  return null;
}

/** Restores the stored state, or only the text if the state belongs to an older text. */
function restoreContent(editor: LexicalEditor, value: string, stateJSON?: string | null): void {
  const options = { tag: HISTORY_MERGE_TAG, discrete: true } as const;
  try {
    const state = stateJSON ? editor.parseEditorState(stateJSON) : null;
    if (state?.read(() => $getRoot().getTextContent(), { editor }) === value) {
      editor.setEditorState(state, { tag: HISTORY_MERGE_TAG });
      return;
    }
  } catch {
    // written by another version
  }
  editor.update(() => setEditorTokenText(value), options);
}
