/*
 * Shows the details of an opened tool call in the most specific form its facts allow: a
 * screenshot, a batch of files, one file as code, or else plain text. The text form stacks the
 * command, the arguments, the output, pictures and a button for the complete output file. While
 * the call is live, its output is kept scrolled to the end.
 */
import { useLayoutEffect } from "react";
import { raise } from "../../bridge";
import { CodeBlockView } from "../../edits";
import { formatNumber, useTranslation } from "../../i18n";
import { useFollowBottom } from "../../kit";
import { CallArguments } from "../permissions/CallArguments";
import { BatchReadOutput } from "./results/BatchReadOutput";
import { countOutputLines } from "./results/outputText";
import { ScreenshotOutput } from "./results/ScreenshotOutput";
import styles from "./ToolOutput.module.css";
import type { ToolCallFacts } from "./toolCallFacts";
import type { ToolViewModel } from "./toolViewModel";

/** within this many px from the end, the output keeps scrolling as it grows */
const FOLLOW_THRESHOLD = 8;

export function ToolOutput({ tool, facts }: { tool: ToolViewModel; facts: ToolCallFacts }) {
  // The order decides when several are set: a screenshot hides the batch, and a batch hides the
  // file. The text view with its button for the whole output appears just when none of the three
  // is set.
  const { screenshot, batch, file } = facts;
  if (screenshot) return <ScreenshotOutput image={screenshot} />;
  if (batch) return <BatchReadOutput results={batch} />;
  // The line number column is sized by the last number: 20 lines starting at 95 end at 20 + 95 - 1
  // = 114, so it needs 3 digits.
  if (file)
    return (
      <div className={styles.file}>
        <CodeBlockView
          extension={file.extension}
          startLineNumber={file.startLineNumber}
          numDigits={String(countOutputLines(file.content) + file.startLineNumber - 1).length}
        >
          {file.content}
        </CodeBlockView>
      </div>
    );
  return <TextOutput tool={tool} facts={facts} />;
}

function TextOutput({
  tool,
  facts: { command, given, content, pictures, isLive },
}: {
  tool: ToolViewModel;
  facts: ToolCallFacts;
}) {
  const { t } = useTranslation();
  // The ref sits on the output element, which exists just while there is content.
  const { ref, onScroll, snapToBottom } = useFollowBottom<HTMLPreElement>(FOLLOW_THRESHOLD);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new line moves the end
  useLayoutEffect(() => {
    // A layout effect runs after the new text is in the document but before it's painted, so the
    // scrolling doesn't flicker. Once the call is no longer live, this effect leaves the position
    // alone.
    if (isLive) snapToBottom();
  }, [isLive, content]);
  // The file button waits for the state "done". A line count of 0 still gets the label with a
  // count, since the type is tested and not the truth of the value.
  const { outputFile, outputFileLineCount, state } = tool;

  return (
    <div className={styles.text}>
      {command && <pre className={styles.command}>$ {command}</pre>}
      <CallArguments args={given} />
      {content && (
        <pre ref={ref} onScroll={onScroll} className={styles.output} data-state={state}>
          {isLive && <span className={styles.live}>{t("chat:toolCall.live")}</span>}
          {content}
        </pre>
      )}
      {pictures.map((picture) => (
        <div key={picture.source} className={styles.picture}>
          <ScreenshotOutput image={picture} />
        </div>
      ))}
      {state === "done" && outputFile && (
        <button
          type="button"
          className={styles.whole}
          title={outputFile}
          onClick={() => raise("vantre-show-monaco-editor", { filePath: outputFile })}
        >
          {typeof outputFileLineCount === "number"
            ? t("chat:toolCall.openFullOutputWithCount", { lineCount: formatNumber(outputFileLineCount) })
            : t("chat:toolCall.openFullOutput")}
        </button>
      )}
    </div>
  );
}
