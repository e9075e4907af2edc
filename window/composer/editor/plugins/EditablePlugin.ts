/*
 * Mirrors a prop into Lexical's editable flag from a layout effect, so the flag changes before the
 * browser paints.
 */
import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import { useLayoutEffect } from "react";

export function EditablePlugin({ isEditable }: { isEditable: boolean }): null {
  const [editor] = useLexicalComposerContext();
  useLayoutEffect(() => editor.setEditable(isEditable), [editor, isEditable]);
  return null;
}
