import { useRef } from "react";
import { useComposer } from "./composerContext";
import { useComposerState } from "./composerStore";
import styles from "./ErrorLine.module.css";

/** When several files are refused, the words that their messages share after the first sentence are left out. */
function withoutRepeats(error: string): string {
  const lines = error.split("\n").map((line) => /^(.+?(?:\. |。))(.+)$/.exec(line) ?? [line, line, ""]);
  return lines
    .map(([line, first, rest], at) => {
      const isRepeated = rest && lines.slice(at + 1).some(([, , other]) => other === rest);
      return isRepeated ? first : line;
    })
    .join("\n");
}

/** Tells above the input what went wrong, for a moment. */
export function ErrorLine() {
  const error = useComposerState(useComposer().chatId, "error");
  // The text stays while the line fades.
  const shown = useRef("");
  if (error) shown.current = withoutRepeats(error);
  return (
    <div role="alert" className={styles.line} data-visible={error !== null || undefined}>
      {shown.current}
    </div>
  );
}
