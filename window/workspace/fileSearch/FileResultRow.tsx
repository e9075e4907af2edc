/*
 * Shows one found file as a row with a checkbox for the chat and a button that opens the file. The
 * button holds the file's name and its path within the project, in which the matches are marked.
 * The row keeps no state: the selection, the open file and the cursor all come from the list
 * around it.
 */
import { pathBaseName, toRelativePath } from "../../files";
import { Tooltip } from "../../kit";
import styles from "./FileSearch.module.css";
import type { SearchResultGroup } from "./groupHits";
import { openSearchResult } from "./openSearchResult";
import { ResultCheckbox } from "./ResultCheckbox";
import { splitByPattern } from "./searchPattern";

interface FileResultRowProps {
  group: SearchResultGroup;
  projectPath: string;
  pattern: RegExp | null;
  /** selected for the chat */
  isSelected: boolean;
  /** shown in the editor */
  isOpen: boolean;
  /**
   * The cursor is only a mark on the row. The keyboard focus doesn't move here, and the open
   * button is left out of the tab order.
   */
  hasCursor: boolean;
}

export function FileResultRow(props: FileResultRowProps) {
  const { group, projectPath, pattern, isSelected, isOpen, hasCursor } = props;
  const { filePath, isNameMatch } = group;
  // The path is split for marking after it has been shortened, so a match can't lie in the part
  // above the project folder.
  const shortPath = toRelativePath(filePath, projectPath, "/");
  const name = pathBaseName(filePath);
  // The data attributes get undefined instead of false, because React would write "false" as their
  // value and a style for the bare attribute would still apply. The pattern is passed on only for
  // a name match, so a file found by its content has null there.
  return (
    <div className={styles.file} data-open={isOpen || undefined} data-cursor={hasCursor || undefined}>
      <ResultCheckbox paths={[filePath]} state={isSelected ? "all" : "none"} label={name} />
      <button type="button" tabIndex={-1} className={styles.open} onClick={() => openSearchResult(filePath)}>
        <Tooltip
          content={filePath}
          direction="bottom"
          alignment="start"
          delay={500}
          wrapperStyles={{ minWidth: 0 }}
        >
          <span className={styles.name}>{name}</span>
        </Tooltip>
        <span className={styles.path} title={shortPath}>
          {splitByPattern(shortPath, isNameMatch ? pattern : null).map(({ text, isMatch, start }) =>
            isMatch ? <mark key={start}>{text}</mark> : text,
          )}
        </span>
      </button>
    </div>
  );
}
