/*
 * Passes the editor's focus and blur on to optional callbacks through Lexical commands. The
 * handlers are registered once per editor and look the callbacks up in a ref, so new props take
 * effect without registering again.
 */
import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import { BLUR_COMMAND, COMMAND_PRIORITY_LOW, FOCUS_COMMAND } from "lexical";
import { useEffect, useRef } from "react";

interface FocusPluginProps {
  onFocus?(): void;
  onBlur?(): void;
}

/** Uses native events, since React doesn't report the focus that a closing dialog gives back. */
export function FocusPlugin(props: FocusPluginProps): null {
  const [editor] = useLexicalComposerContext();
  const listeners = useRef(props);
  listeners.current = props;
  useEffect(() => {
    const tell = (name: keyof FocusPluginProps) => () => {
      listeners.current[name]?.();
      // False leaves the command unhandled, so handlers that come later still run.
      return false;
    };
    const stops = [
      editor.registerCommand(FOCUS_COMMAND, tell("onFocus"), COMMAND_PRIORITY_LOW),
      editor.registerCommand(BLUR_COMMAND, tell("onBlur"), COMMAND_PRIORITY_LOW),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [editor]);
  return null;
}
