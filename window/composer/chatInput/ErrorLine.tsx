import { useRef } from "react";
import { useComposer } from "./composerContext";
import { useComposerState } from "./composerStore";
import styles from "./ErrorLine.module.css";

/** If several files are refused for the same reason, the reason is shown only once. */
function withoutRepeats(error: string): string {
  const lines = error.split("\n").map((line) => /^(.+?(?:\. |。))(.+)$/.exec(line) ?? [line, line, ""]);
  return lines
    .map(([line, first, rest], at) => {
      const isRepeated = rest && lines.slice(at + 1).some(([, , other]) => other === rest);
      return isRepeated ? first : line;
    })
    .join("\n");
}

/** Shows an error above the composer for a moment. */
export function ErrorLine() {
  const error = useComposerState(useComposer().chatId, "error");
  // The text stays while the line fades out.
  const shown = useRef("");
  if (error) shown.current = withoutRepeats(error);
  return (
    <div role="alert" className={styles.line} data-visible={error !== null || undefined}>
      {shown.current}
    </div>
  );
}
