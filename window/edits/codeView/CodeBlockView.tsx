import { memo, useMemo, useRef } from "react";
import { useIsNearView } from "../../kit";
import styles from "./CodeBlockView.module.css";
import { languageOfExtension } from "./languages";
import { sanitizeHighlightedHtml } from "./sanitizeHighlightedHtml";
import syntax from "./syntax.module.css";
import { useDiffWrapMode } from "./useDiffWrapMode";
import { useHighlightedLines } from "./useHighlightedLines";

export interface CodeBlockViewProps {
  /** null while a side of a diff has no content */
  children: string | null;
  /** whether long lines always wrap */
  isRawText?: boolean;
  /** the file's extension with its dot */
  extension: string;
  /** -1 shows no numbers */
  startLineNumber?: number;
  numDigits?: number;
  /** called each time the view's lines are ready */
  onSyntaxLoad?(): void;
  bgColor?: string;
  /** number of blank rows shown without content, so that both sides of a diff stay level */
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
    const { lines, plainLines, areHtml } = useHighlightedLines(children, extension, props.onSyntaxLoad);
    const stretches = useMemo(
      () =>
        Array.from({ length: Math.ceil(lines.length / STRETCH_LINES) }, (_, place) => {
          const ends = [place * STRETCH_LINES, (place + 1) * STRETCH_LINES] as const;
          return { lines: lines.slice(...ends), plainLines: plainLines.slice(...ends) };
        }),
      [lines, plainLines],
    );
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
        {stretches.map((stretch, place) => (
          <CodeStretch
            // biome-ignore lint/suspicious/noArrayIndexKey: a stretch has no other key
            key={place}
            {...stretch}
            isHtml={areHtml}
            firstNumber={startLineNumber < 0 ? undefined : startLineNumber + place * STRETCH_LINES}
            numDigits={numDigits}
            border={border}
          />
        ))}
      </div>
    );
  },
  (before, after) => SHOWN_PROPERTIES.every((name) => before[name] === after[name]),
);

/** How many lines are drawn together. */
const STRETCH_LINES = 100;
const LINE_HEIGHT = 1.5;
/** Lines are coloured within this distance from the visible part, in px. */
const COLOURED_DISTANCE = 1500;

interface CodeStretchProps {
  lines: readonly string[];
  plainLines: readonly string[];
  isHtml: boolean;
  firstNumber: number | undefined;
  numDigits: number;
  border?: string;
}

/** Some lines of a text. Far from the visible part, they are drawn as one piece of plain text of the same height. */
const CodeStretch = memo((props: CodeStretchProps) => {
  const { lines, plainLines, isHtml, firstNumber, numDigits, border } = props;
  const element = useRef<HTMLDivElement>(null);
  const isNear = useIsNearView(element, COLOURED_DISTANCE);
  const numbers = lines.map((_, row) =>
    (firstNumber === undefined ? "" : String(firstNumber + row)).padStart(numDigits),
  );
  return (
    <div
      ref={element}
      className={isNear ? styles.stretch : styles.farStretch}
      style={isNear ? undefined : { containIntrinsicBlockSize: `auto ${lines.length * LINE_HEIGHT}em` }}
    >
      {isNear ? (
        lines.map((line, row) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line has no other key
          <CodeLine key={row} line={line} isHtml={isHtml} number={numbers[row] ?? ""} border={border} />
        ))
      ) : (
        <CodeLine
          line={`${plainLines.join("\n")}\n`}
          isHtml={false}
          number={numbers.join("\n")}
          border={border}
        />
      )}
    </div>
  );
});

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
        // biome-ignore lint/security/noDangerouslySetInnerHtml: coloured by the host, without scripts
        dangerouslySetInnerHTML={{ __html: sanitizeHighlightedHtml(line) || "\n" }}
      />
    ) : (
      <pre className={styles.text} style={{ borderLeft: border }}>
        {line || "\n"}
      </pre>
    )}
  </div>
));
