import { memo } from "react";
import styles from "./CodeBlockView.module.css";
import { languageOfExtension } from "./languages";
import { sanitizeHighlightedHtml } from "./sanitizeHighlightedHtml";
import syntax from "./syntax.module.css";
import { useDiffWrapMode } from "./useDiffWrapMode";
import { useHighlightedLines } from "./useHighlightedLines";

export interface CodeBlockViewProps {
  /** null while a side of a diff has no content */
  children: string | null;
  /** its lines always wrap */
  isRawText?: boolean;
  /** with its dot */
  extension: string;
  /** -1 shows no numbers */
  startLineNumber?: number;
  numDigits?: number;
  /** called each time the view has settled on its lines */
  onSyntaxLoad?(): void;
  bgColor?: string;
  /** blank rows in place of no content, so that both sides of a diff stay level */
  placeholderLineCount?: number;
  showBorder?: boolean;
  borderColor?: string;
}

const SHOWN_PROPERTIES = [
  "children",
  "isRawText",
  "extension",
  "startLineNumber",
  "numDigits",
  "bgColor",
  "placeholderLineCount",
  "showBorder",
  "borderColor",
] as const;

/** Code with line numbers, in colour. */
export const CodeBlockView = memo(
  (props: CodeBlockViewProps) => {
    const {
      children,
      extension,
      startLineNumber = 1,
      numDigits = 1,
      bgColor,
      placeholderLineCount = 0,
    } = props;
    const { lines, areHtml } = useHighlightedLines(children, extension, props.onSyntaxLoad);
    const isWrapping = useDiffWrapMode() || Boolean(props.isRawText);

    if (children === null && placeholderLineCount > 0)
      return (
        <div className={styles.placeholder} style={{ background: bgColor }} aria-hidden="true">
          {Array.from({ length: placeholderLineCount }, (_, row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: blank rows
            <div key={row} className={styles.line}>
              <span className={styles.number}>{"0".padStart(numDigits, "0")}</span>
            </div>
          ))}
        </div>
      );

    const border = props.showBorder ? `3px solid ${props.borderColor ?? "transparent"}` : undefined;
    return (
      <div
        className={`language-${languageOfExtension(extension)} ${styles.code} ${syntax.syntax} ${isWrapping ? styles.wrapping : ""}`}
        style={{ background: bgColor }}
      >
        {lines.map((line, row) => (
          <CodeLine
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
            key={row}
            line={line}
            isHtml={areHtml}
            number={(startLineNumber < 0 ? "" : String(startLineNumber + row)).padStart(numDigits)}
            border={border}
          />
        ))}
      </div>
    );
  },
  (before, after) => SHOWN_PROPERTIES.every((name) => before[name] === after[name]),
);

interface CodeLineProps {
  line: string;
  isHtml: boolean;
  number: string;
  border?: string;
}

const CodeLine = memo(({ line, isHtml, number, border }: CodeLineProps) => (
  <div className={styles.line}>
    <span className={styles.number}>{number}</span>
    {isHtml ? (
      <pre
        className={styles.text}
        style={{ borderLeft: border }}
        // biome-ignore lint/security/noDangerouslySetInnerHtml: the host's colouring, cleaned of scripts
        dangerouslySetInnerHTML={{ __html: sanitizeHighlightedHtml(line) || "\n" }}
      />
    ) : (
      <pre className={styles.text} style={{ borderLeft: border }}>
        {line || "\n"}
      </pre>
    )}
  </div>
));
