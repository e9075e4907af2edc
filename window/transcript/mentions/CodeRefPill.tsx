/*
 * Draws a reference to lines of a file as a pill whose label holds both the full mention token and
 * the short name with its lines. It asks for the editor by raising an event, so its parent passes
 * no handler.
 */
import { raise } from "../../bridge";
import { parseCodeReferenceRange, pathBaseName } from "../../files";
import { MentionPill } from "./MentionPill";
import styles from "./MentionPill.module.css";

interface CodeRefPillProps {
  absPath: string;
  /** "12" or "12-20" */
  lines: string;
}

/** Lines of a file. A click shows them in the editor. */
export function CodeRefPill({ absPath, lines }: CodeRefPillProps) {
  const { startLine, endLine } = parseCodeReferenceRange(lines, absPath);
  const name = pathBaseName(absPath);
  return (
    <MentionPill
      variant="coderef"
      iconName={name}
      title={absPath}
      dataAttr="data-code-reference"
      label={
        <>
          <span className={styles.token}>{`@{coderef:${lines}:${absPath}}`}</span>
          <span className={styles.visible}>
            {name}:{lines}
          </span>
        </>
      }
      onClick={(event) => {
        // Keeps the click from also acting on what surrounds the pill, such as a link.
        event.preventDefault();
        event.stopPropagation();
        const detail = { filePath: absPath, startLine, endLine };
        raise("vantre-show-monaco-editor", detail);
      }}
    />
  );
}
