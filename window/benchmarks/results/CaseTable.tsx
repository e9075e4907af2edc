/*
 * Draws one row for each case, with its status, time, cost and errors, and reports a click on a
 * row to the parent. Wording and colour come from the case status helpers, while the error cell
 * parses its own JSON summary. The table and its rows are memoised, so a row is drawn again only
 * when its case, its number, the callback or the translation changes.
 */
import { memo } from "react";
import { type BenchmarkErrorSummary, parseJsonRecord } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Badge } from "../../kit";
import styles from "../benchmarks.module.css";
import { Section } from "../parts";
import { deriveStatusLabel, deriveStatusTooltip, type ShownCase, statusStyles } from "./caseStatus";
import { dollars, seconds } from "./formats";
import results from "./results.module.css";

type Opens = { onOpen(one: ShownCase): void };

/**
 * The order must match the cells in CaseRow, which come after the number and the language. Each
 * name is also the last part of a translation key.
 */
const COLUMNS = [
  "columnProblem",
  "columnStatus",
  "columnTotalTime",
  "columnTotalCost",
  "columnErrors",
] as const;

export const CaseTable = memo(({ cases, onOpen }: Opens & { cases: ShownCase[] }) => {
  const { t } = useTranslation();
  return (
    <Section title={t("settings:benchmark.artifacts")}>
      {cases.length ? (
        <table className={styles.table}>
          <thead>
            <tr>
              <th>#</th>
              <th>{t("settings:general.language.label")}</th>
              {COLUMNS.map((column) => (
                <th key={column}>{t(`settings:benchmark.${column}`)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {cases.map((one, index) => (
              <CaseRow key={one.id} one={one} number={index + 1} onOpen={onOpen} />
            ))}
          </tbody>
        </table>
      ) : (
        <p className={styles.empty}>{t("settings:benchmark.noArtifactsYet")}</p>
      )}
    </Section>
  );
});

/**
 * The number is the position in the current list, not an id, so it changes when cases before this
 * one are added or removed.
 */
const CaseRow = memo(({ one, number, onOpen }: Opens & { one: ShownCase; number: number }) => {
  const { t } = useTranslation();
  // Either value may be missing. A missing time leaves the cell empty and a missing cost shows a
  // dash, but a measured 0 is still formatted.
  const { totalLlmTimeSec: time, totalPromptCost: cost } = one._metrics;
  // A queued case has no chat yet, so its row gets no click handler and its button is disabled.
  const hasChat = one.status !== "queued";
  // The tone is chosen from this derived label and not from the raw status, so statusStyles has to
  // understand forms such as "passed (attempt 2)".
  const label = deriveStatusLabel(one);
  return (
    <tr
      data-opens={hasChat}
      title={t(hasChat ? "settings:benchmark.openChatTooltip" : "settings:benchmark.noChatTooltip")}
      onClick={hasChat ? () => onOpen(one) : undefined}
    >
      <td>{number}</td>
      <td>{one.language.toUpperCase()}</td>
      <td>
        {/* Makes the row usable by keyboard. The click is handled by the row. */}
        <button type="button" className={styles.plain} disabled={!hasChat}>
          {one.problem_slug}
        </button>
      </td>
      <td>
        <Badge className={results.statusBadge} tone={statusStyles(label)} title={deriveStatusTooltip(one, t)}>
          {label}
        </Badge>
      </td>
      <td>{typeof time === "number" && seconds(time)}</td>
      <td>{typeof cost === "number" ? dollars(cost) : "-"}</td>
      <Errors json={one.error_summary_json} />
    </tr>
  );
});

function Errors({ json }: { json: string }) {
  const { t } = useTranslation();
  const { totalErrors: count, errorTypes = {} } = parseJsonRecord<BenchmarkErrorSummary>(json) ?? {};
  // Types with a count of zero are dropped, so they affect neither the choice of wording nor the
  // tooltip.
  const types = Object.entries(errorTypes).flatMap(([type, count]) => (count > 0 ? { type, count } : []));
  // Also covers a summary that can't be parsed, since both values are then missing. Past this line
  // `types[0]` exists.
  if (!count || !types.length) return <td data-tone="idle">{t("settings:benchmark.noErrors")}</td>;
  const compact = types.map((one) => t("settings:benchmarkResults.errorTypeCompact", one)).join(", ");
  // A single type is shown without the summary wording: one error of type "syntax" reads just
  // "syntax", and only a higher count is added to the name.
  const alone =
    types[0].count === 1 ? types[0].type : t("settings:benchmarkResults.errorTypeWithCount", types[0]);
  const lines = types.map((one) => `${one.type}: ${one.count}`).join("\n");
  return (
    <td data-tone="error" title={`${t("settings:benchmarkResults.totalErrors", { count })}\n\n${lines}`}>
      {types.length === 1
        ? alone
        : t("settings:benchmarkResults.errorsSummary", { count, errorTypes: compact })}
    </td>
  );
}
