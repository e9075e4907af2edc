/*
 * Shows one matching line of a file as a button with the line number and a snippet in which the
 * match is marked. A click opens the file at this occurrence.
 */
import { Tooltip } from "../../kit";
import styles from "./FileSearch.module.css";
import type { SearchOccurrence } from "./groupHits";
import { openSearchResult } from "./openSearchResult";
import { snippetOf } from "./snippet";

interface LineResultRowProps {
  filePath: string;
  occurrence: SearchOccurrence;
}

export function LineResultRow({ filePath, occurrence }: LineResultRowProps) {
  const { line, content } = occurrence;
  // The three parts are rendered one after the other and only the middle one is marked. The
  // tooltip has the line's whole content, without the space around it.
  const [before, found, after] = snippetOf(occurrence);
  return (
    <button
      type="button"
      tabIndex={-1}
      className={styles.line}
      onClick={() => openSearchResult(filePath, occurrence)}
    >
      <span className={styles.number}>{line}</span>
      <Tooltip
        content={content.trim()}
        direction="bottom"
        alignment="start"
        delay={500}
        wrapperStyles={{ minWidth: 0 }}
      >
        <span className={styles.snippet}>
          {before}
          <mark>{found}</mark>
          {after}
        </span>
      </Tooltip>
    </button>
  );
}
