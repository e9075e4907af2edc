/*
 * Draws the one-line row of a tool call from the call itself and the facts derived from it:
 * server, name, subject, state and size. The whole row is the click target, and the RowToggle
 * inside has no handler of its own. Its click, including one made by keyboard, bubbles up to the
 * row, so a second handler on the button would toggle twice and cancel itself out.
 */
import { useTranslation } from "../../i18n";
import { ClockIcon, HourglassIcon, TimerIcon } from "../../kit";
import { PathPill } from "../mentions/PathPill";
import { type ModelSize, modelTextColor } from "../status/modelColors";
import { RowToggle } from "./RowToggle";
import styles from "./ToolPill.module.css";
import type { ToolCallFacts } from "./toolCallFacts";
import { isQuestionCall, type ToolViewModel } from "./toolViewModel";

interface ToolPillProps {
  tool: ToolViewModel;
  facts: ToolCallFacts;
  /**
   * Matters while the call is neither done nor failed, since those two states have fixed colours.
   */
  modelType: ModelSize;
  isOpen: boolean;
  /** missing if the call has nothing more to show */
  onToggle?(): void;
}

/** Puts spaces into a tool's name: "ReadFile2" becomes "Read File 2". */
const spaced = (name: string): string =>
  name.replace(/(?<=[a-z])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])|(?<=[A-Za-z])(?=\d)|(?<=\d)(?=[A-Za-z])/g, " ");

/** The row of a tool call: the tool, its subject and its status. */
export function ToolPill({ tool, facts, modelType, isOpen, onToggle }: ToolPillProps) {
  const { t } = useTranslation();
  const { toolName, serverName, state, output } = tool;
  const { summary, filePaths, size } = facts;
  // An ending given by the call wins. The general "failed" fills in just for an error without one.
  const ending = tool.ending ?? (state === "error" ? "failed" : undefined);
  // Searches the raw output for the quoted key instead of parsing it, so the key's presence counts
  // and not its value. Requiring a question call keeps other tools whose output contains the same
  // text from getting the badge.
  const isAutoAnswered = state === "done" && isQuestionCall(tool) && output?.includes('"autoAnswered"');
  // A row that can be opened explains the click in its tooltip, any other repeats the summary,
  // which may be cut off on screen. The suffix brings its own leading space, so no gap is left
  // when there are no files.
  const title = onToggle
    ? t("chat:toolCall.clickToToggleTitle", {
        expandOrCollapse: t(isOpen ? "common:buttons.collapse" : "common:buttons.expand"),
        fileListSuffix: filePaths ? ` ${t("chat:toolCall.fileListSuffix")}` : "",
      })
    : summary;

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the button inside can be reached by keyboard
    <div
      className={styles.pill}
      data-state={state}
      data-expandable={onToggle && true}
      title={title}
      onClick={onToggle}
    >
      {serverName && (
        <span className={styles.server} title={serverName}>
          {serverName}
        </span>
      )}
      <span className={styles.name} style={{ color: nameColor(state, modelType) }}>
        {spaced(toolName)}
      </span>
      <Summary facts={facts} />
      {state === "queued" && (
        <span role="img" aria-label={t("chat:subagent.queuedAriaLabel")} className={styles.queued}>
          <ClockIcon size={12} />
        </span>
      )}
      {state === "executing" && <HourglassIcon size={12} className={styles.running} />}
      {ending && <span className={styles.size}>{t(`chat:toolCall.ending.${ending}`)}</span>}
      {state === "permission_abandoned" && <span className={styles.abandoned}>—</span>}
      {isAutoAnswered && (
        <span className={styles.auto} title={t("chat:question.autoAnsweredBadge")}>
          <TimerIcon size={12} /> {t("chat:question.autoAnsweredChip")}
        </span>
      )}
      {size && <span className={styles.size}>{size}</span>}
      {onToggle && <RowToggle isOpen={isOpen} label={`${toolName} ${summary}`} />}
    </div>
  );
}

/**
 * Queued, running, waiting and abandoned calls all fall through to the model's colour.
 */
function nameColor(state: ToolViewModel["state"], modelType: ModelSize): string {
  if (state === "done") return "var(--vantre-unifiedUi-successText)";
  return state === "error" ? "var(--vantre-unifiedUi-errorText)" : modelTextColor(modelType);
}

function Summary({ facts: { summary, summaryPaths } }: { facts: ToolCallFacts }) {
  const { t } = useTranslation();
  // Shows the first path and counts the others: three paths give one pill and a count of 2. An
  // empty list leaves path undefined, and the summary text takes its place.
  const [path, ...more] = summaryPaths;
  if (!path) return <span className={styles.summary}>{summary}</span>;
  return (
    <>
      <PathPill path={path.path} isDirectory={path.isDirectory} />
      {more.length > 0 && (
        <span className={styles.size}>{t("chat:toolCall.morePaths", { count: more.length })}</span>
      )}
    </>
  );
}
