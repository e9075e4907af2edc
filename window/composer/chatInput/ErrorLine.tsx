import { useRef } from "react";
import { useComposer } from "./composerContext";
import { useComposerState } from "./composerStore";
import styles from "./ErrorLine.module.css";

/** Tells above the input what went wrong, for a moment. */
export function ErrorLine() {
  const error = useComposerState(useComposer().chatId, "error");
  // The text stays while the line fades.
  const shown = useRef("");
  if (error) shown.current = error;
  return (
    <div role="alert" className={styles.line} data-visible={error !== null || undefined}>
      {shown.current}
    </div>
  );
}
