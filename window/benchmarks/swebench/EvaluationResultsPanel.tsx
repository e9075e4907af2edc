/*
 * Renders the outcome of benchmark evaluations: summary tiles, the instances still being tested,
 * and a table of results. The panel's one piece of state is the id of the open row, so opening a
 * row closes the one before. The open row is followed by a second one that spans the table and
 * holds the error, both test groups, the patch and the result files. Without results or running
 * evaluations, nothing is rendered.
 */
import { Fragment, useState } from "react";
import type { SweBenchEvaluationResult, SweBenchTestGroup } from "../../../contract";
import { revealText } from "../../files";
import { formatDecimal, useTranslation } from "../../i18n";
import { Badge, Button, ChevronDownIcon, ChevronRightIcon, FolderIcon, Spinner } from "../../kit";
import shared from "../benchmarks.module.css";
import { Section } from "../parts";
import styles from "./swebench.module.css";

/**
 * Translation keys of the headings, in the order of the cells in each result row. The length also
 * sets how far the details row spans, so a new column needs both an entry here and a cell there.
 */
const COLUMNS = [
  "columnInstance",
  "columnStatus",
  "columnFailToPass",
  "columnPassToPass",
  "columnTime",
] as const;
/**
 * Each entry holds the result field that tells whether the file exists, the key of its label, and
 * the name to show. The path in the field is only tested, not displayed.
 */
const FILES = [
  ["patchFilePath", "patchFileLabel", "patch.diff"],
  ["evaluationFilePath", "evaluationFileLabel", "evaluation.json"],
  ["testOutputFilePath", "testOutputFileLabel", "test_output.log"],
] as const;

const toneOf = (isGood: boolean) => (isGood ? "success" : "error");

export function EvaluationResultsPanel({
  results,
  evaluating,
}: {
  results: SweBenchEvaluationResult[];
  evaluating: string[];
}) {
  const { t } = useTranslation();
  const [expanded, setExpanded] = useState<string>();
  if (!results.length && !evaluating.length) return null;
  // Everything that didn't pass counts as failed in the tiles, including results that ended with
  // an error, although their badge in the table differs.
  const passed = results.filter((result) => result.passed).length;
  // Accuracy is the share of passed results: 3 of 4 gives 75. While the first evaluations are
  // still running there are no results, and the divisor 1 makes this 0 instead of NaN.
  const tiles = [
    ["statsCompleted", results.length, undefined],
    ["statsPassed", passed, "success"],
    ["statsFailed", results.length - passed, "error"],
    ["statsAccuracy", `${formatDecimal((passed / (results.length || 1)) * 100, 1)}%`, undefined],
  ] as const;
  return (
    <Section title={t("settings:benchmark.evaluationResultsTitle")}>
      <div className={styles.tiles}>
        {tiles.map(([label, value, tone]) => (
          <div key={label}>
            <strong data-tone={tone}>{value}</strong>
            {t(`settings:benchmark.${label}`)}
          </div>
        ))}
      </div>
      {evaluating.length > 0 && (
        <strong>
          {t("settings:runSweBenchmark.currentlyEvaluatingCount", { count: evaluating.length })}
        </strong>
      )}
      {evaluating.map((id) => (
        <div key={id} className={shared.row}>
          <Spinner size={12} />
          <code className={`${shared.grows} ${shared.cut}`}>{id}</code>
          {t("settings:benchmark.runningTests")}
        </div>
      ))}
      {results.length > 0 && (
        <table className={`${shared.table} ${styles.results}`}>
          <thead>
            <tr>
              {COLUMNS.map((column) => (
                <th key={column}>{t(`settings:benchmark.${column}`)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {results.map((result) => {
              // An error takes precedence over passed in the badge: it gives the warning tone and
              // its own label, whatever the tests say.
              const { instance_id: id, error } = result;
              // The button in the first cell has no handler of its own. Its click bubbles up to
              // the row, so keyboard users can toggle the row too, and a handler on both would
              // toggle twice.
              const isOpen = expanded === id;
              return (
                <Fragment key={id}>
                  <tr data-opens onClick={() => setExpanded(isOpen ? undefined : id)}>
                    <td>
                      <button type="button" className={shared.plain} aria-expanded={isOpen} title={id}>
                        {isOpen ? <ChevronDownIcon size={14} /> : <ChevronRightIcon size={14} />}
                        <code className={shared.cut}>{id}</code>
                      </button>
                    </td>
                    <td>
                      <Badge tone={error ? "warning" : toneOf(result.passed)}>
                        {t(
                          `settings:benchmark.${error ? "resultError" : result.passed ? "resultPassed" : "statusFailed"}`,
                        )}
                      </Badge>
                    </td>
                    <Count group={result.fail_to_pass} />
                    <Count group={result.pass_to_pass} />
                    <td>{formatDecimal(result.execution_time_ms / 1000, 1)}s</td>
                  </tr>
                  {isOpen && (
                    <tr>
                      <td colSpan={COLUMNS.length}>
                        <Details result={result} />
                      </td>
                    </tr>
                  )}
                </Fragment>
              );
            })}
          </tbody>
        </table>
      )}
    </Section>
  );
}

/**
 * The tone is success only if the whole group passed: 3 / 5 is shown as an error, 5 / 5 as a
 * success. An empty group, 0 / 0, counts as a success.
 */
const Count = ({ group: { passed, total } }: { group: SweBenchTestGroup }) => (
  <td>
    <span data-tone={toneOf(passed === total)}>{passed}</span> / {total}
  </td>
);

/**
 * The heading shows the totals of the group, while the list stops at the limit. With 14 tests and
 * a limit of 10, ten are listed and the note says 4 more. The default of Infinity lists them all
 * and never shows that note.
 */
function Tests({
  title,
  group,
  most = Infinity,
}: {
  title: "failToPassTests" | "passToPassTests";
  group: SweBenchTestGroup;
  most?: number;
}) {
  const { t } = useTranslation();
  const { tests, passed, total } = group;
  return (
    <div className={shared.grows}>
      <strong>{t(`settings:runSweBenchmark.${title}`, { passed, total })}</strong>
      {tests.slice(0, most).map((test) => (
        <div key={test.name} className={shared.cut} title={test.name} data-tone={toneOf(test.passed)}>
          {test.passed ? "✓" : "✗"} {test.name}
        </div>
      ))}
      {tests.length > most && (
        <p className={shared.note}>
          {t("settings:runSweBenchmark.andMoreTests", { count: tests.length - most })}
        </p>
      )}
      {!tests.length && <p className={shared.note}>{t("settings:benchmark.noTests")}</p>}
    </div>
  );
}

/**
 * The line count is taken from the whole patch, even when the text below it is cut to 1000
 * characters. The file names appear only if there is a workDir, since the button reveals that
 * folder. A failure to reveal it is ignored.
 */
function Details({ result }: { result: SweBenchEvaluationResult }) {
  const { t } = useTranslation();
  const { error, patch, workDir } = result;
  return (
    <div className={shared.column}>
      {error && <p className={shared.error}>{t("settings:runSweBenchmark.errorPrefix", { error })}</p>}
      <div className={shared.grid}>
        <Tests title="failToPassTests" group={result.fail_to_pass} />
        <Tests title="passToPassTests" group={result.pass_to_pass} most={10} />
      </div>
      {patch && (
        <>
          <strong>{t("settings:runSweBenchmark.patchLines", { lines: patch.split("\n").length })}</strong>
          <pre className={shared.log}>
            {patch.length > 1000
              ? `${patch.slice(0, 1000)}\n${t("settings:runSweBenchmark.truncated")}`
              : patch}
          </pre>
        </>
      )}
      {workDir && (
        <div className={shared.row}>
          <div className={shared.grows}>
            <strong>{t("settings:benchmark.resultFilesHeading")}</strong>
            <p className={shared.path}>
              {t("settings:benchmark.workspaceFileLabel")} {workDir}
            </p>
            {FILES.filter(([field]) => result[field]).map(([field, label, name]) => (
              <p key={field} className={shared.path}>
                {t(`settings:benchmark.${label}`)} {name}
              </p>
            ))}
          </div>
          <Button onClick={() => window.hostAPI.revealItemInFolder(workDir)?.catch(() => {})}>
            <FolderIcon size={14} />
            {t(revealText)}
          </Button>
        </div>
      )}
    </div>
  );
}
