// @vitest-environment happy-dom
import { LexicalComposer } from "@lexical/react/LexicalComposer";
import { ContentEditable } from "@lexical/react/LexicalContentEditable";
import { EditorRefPlugin } from "@lexical/react/LexicalEditorRefPlugin";
import { LexicalErrorBoundary } from "@lexical/react/LexicalErrorBoundary";
import { PlainTextPlugin } from "@lexical/react/LexicalPlainTextPlugin";
import { act, cleanup, render, screen } from "@testing-library/react";
import { $getRoot, $isElementNode, DRAGSTART_COMMAND, DROP_COMMAND, type LexicalEditor } from "lexical";
import { afterEach, expect, it } from "vitest";
import { setEditorTokenText } from "../editorText";
import { PILL_NODES } from "../pills/pillNodes";
import { PastePlugin } from "./PastePlugin";

afterEach(cleanup);

/**
 * The text content of a pill is its token, so the expected texts below can contain the token
 * itself.
 */
const PILL = "@{terminal:a1:npm test}";

async function openEditor(text: string): Promise<LexicalEditor> {
  const ref: { current: LexicalEditor | null } = { current: null };
  const initialConfig = { namespace: "test", nodes: PILL_NODES, onError: console.error };
  render(
    <LexicalComposer initialConfig={initialConfig}>
      <PlainTextPlugin contentEditable={<ContentEditable />} ErrorBoundary={LexicalErrorBoundary} />
      <EditorRefPlugin editorRef={ref} />
      <PastePlugin onMediaPaste={() => ""} onTextDrop={(data) => data.getData("text/plain")} />
    </LexicalComposer>,
  );
  const editor = ref.current as LexicalEditor;
  // `discrete` commits the update at once, so the text is in the DOM when the test looks for it.
  await act(async () => editor.update(() => setEditorTokenText(text), { discrete: true }));
  return editor;
}

// The number is how many children of the first line are dragged, counted from its start. In the
// second row the children are x, pill, break, b, break, c. Four of them leave a break and c, and
// the dragged text lands after c.
it.each([
  ["a pill", `${PILL} fails`, 1, "fails", ` fails${PILL}`],
  ["lines", `x${PILL}\nb\nc`, 4, "c", `\ncx${PILL}\nb`],
])("moves %s to where a drag ends", async (_, text, nodes, last, moved) => {
  const editor = await openEditor(text);
  // Shared by both commands: the drag start writes the dragged text into it and the drop reads it
  // back.
  const dataTransfer = new DataTransfer();
  const event = { dataTransfer, clientX: 0, clientY: 0, preventDefault: () => {} } as unknown as DragEvent;
  const end = document.createRange();
  end.selectNodeContents(screen.getByText(last).firstChild as Node);
  end.collapse(false);
  // Whatever the coordinates, the drop position is the end of the text found above. That is why
  // the zeros in the event don't matter.
  Object.assign(document, { caretRangeFromPoint: () => end, caretPositionFromPoint: undefined });
  await act(async () => {
    const begin = () => {
      const line = $getRoot().getFirstChild();
      // The selection has to exist before the drag starts, since the drag handler takes its text
      // from the selection.
      if ($isElementNode(line)) line.select(0, nodes);
      editor.dispatchCommand(DRAGSTART_COMMAND, event);
    };
    editor.update(begin, { discrete: true });
    // Runs as a separate update, after the selection and the drag start have been committed.
    editor.update(() => void editor.dispatchCommand(DROP_COMMAND, event), { discrete: true });
  });
  expect(editor.read(() => $getRoot().getTextContent())).toBe(moved);
});
