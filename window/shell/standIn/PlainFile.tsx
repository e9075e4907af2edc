/*
 * Reads a file whenever `path` changes and shows its text unformatted and read-only. Missing
 * content and a failed read both show as empty.
 */
import { useEffect, useState } from "react";
import { readFileContent } from "../../workspace/files";
import styles from "./plain.module.css";

/** Stands for the code editor until it's built. */
export function PlainFile({ path }: { path: string }) {
  const [text, setText] = useState("");
  useEffect(() => {
    readFileContent(path).then(
      (content) => setText(content ?? ""),
      () => setText(""),
    );
  }, [path]);
  return <pre className={styles.text}>{text}</pre>;
}
