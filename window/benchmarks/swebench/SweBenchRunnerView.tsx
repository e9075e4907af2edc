/*
 * Lays out the page for running the benchmark, from requirements and workspace through results,
 * instances and model to the start button. One hook supplies the state and actions, and the view
 * passes them down, so the cards and lists work on the same runner. Settings are changed through a
 * single function that takes just the fields that differ. While sessions start, the button reports
 * the current preparation step, and a second one leads back up to the instance list.
 */
import { useRef } from "react";
import type { ReasoningEffort } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ArrowUpIcon, Button, Note, PlayIcon } from "../../kit";
import styles from "../benchmarks.module.css";
import { ChoiceList, NumberChoice, OutsideLink, Section, TickBox, upTo } from "../parts";
import { EvaluationResultsPanel } from "./EvaluationResultsPanel";
import { ActiveSessionsCard, DockerStatusCard, WorkspaceDirectoryCard } from "./runnerCards";
import { SweBenchInstanceList } from "./SweBenchInstanceList";
import { type SweBenchRunner, useSweBenchRunner } from "./useSweBenchRunner";

export function SweBenchRunnerView() {
  const { t } = useTranslation();
  const runner = useSweBenchRunner();
  // Marks the instance list as the scroll target for the button beside the start button, which
  // appears only while a preparation step is known.
  const instances = useRef<HTMLDivElement>(null);
  const { picker, choices, preparingInstances, isStartingSession } = runner;
  const { change } = choices;
  // Decides the label of the idle start button: with 3 selected it names that count, with none it
  // falls back to a general text. Whether the button is enabled is up to canRunBenchmark.
  const count = picker.selected.length;
  // A Map yields its values in the order in which the keys were first added, so this is the step
  // of the instance added last, not of the one updated last. It is undefined when nothing is being
  // prepared.
  const step = [...preparingInstances.values()].at(-1)?.step;
  return (
    <>
      <Section title={t("settings:benchmark.sweBenchProOption")}>
        <p className={styles.note}>
          {t("settings:benchmark.swe.description")}{" "}
          <OutsideLink href="https://scale.com/leaderboard/swe_bench_pro_public">scale.com</OutsideLink>.
        </p>
      </Section>
      <DockerStatusCard runner={runner} />
      <WorkspaceDirectoryCard runner={runner} />
      <ActiveSessionsCard runner={runner} />
      <EvaluationResultsPanel
        results={[...runner.evaluationResults.values()]}
        evaluating={runner.evaluatingInstances}
      />
      <div ref={instances}>
        <SweBenchInstanceList picker={picker} preparing={preparingInstances} />
      </div>
      <ModelChoice choices={choices} />
      <Section title={t("settings:benchmark.runConfigurationTitle")}>
        <div className={styles.grid}>
          <NumberChoice
            label={t("settings:benchmark.parallelSessionsLabel")}
            note={t("settings:benchmark.parallelSessionsHint")}
            options={upTo(5)}
            value={choices.parallelSessions}
            onChange={(parallelSessions) => change({ parallelSessions })}
          />
          <NumberChoice
            label={t("settings:benchmark.maxAgentTurnsLabel")}
            note={t("settings:benchmark.maxAgentTurnsHint")}
            options={[25, 50, 75, 100, 150, 200]}
            value={choices.maxAgentTurns}
            onChange={(maxAgentTurns) => change({ maxAgentTurns })}
          />
        </div>
        <TickBox
          label={t("settings:benchmark.autoCloseLabel")}
          note={t("settings:benchmark.autoCloseHint")}
          value={choices.autoCloseOnComplete}
          onChange={(autoCloseOnComplete) => change({ autoCloseOnComplete })}
        />
      </Section>
      {runner.error && <Note>{runner.error}</Note>}
      <div className={`${styles.row} ${styles.centred}`}>
        <Button
          variant="primary"
          busy={isStartingSession}
          disabled={!runner.canRunBenchmark}
          keepsFocus
          onClick={runner.startSelectedSessions}
        >
          {!isStartingSession && <PlayIcon size={14} />}
          {isStartingSession
            ? (step ?? t("settings:benchmark.startingSessions"))
            : count
              ? t("settings:runSweBenchmark.runInstances", { count })
              : t("settings:benchmark.runBenchmarkTab")}
        </Button>
        {step && (
          <Button onClick={() => instances.current?.scrollIntoView({ behavior: "smooth" })}>
            {t("settings:benchmark.showDetails_2")}
            <ArrowUpIcon size={14} />
          </Button>
        )}
      </div>
    </>
  );
}

/**
 * Both lists take an array of chosen entries, but here it holds one, so choosing another replaces
 * it. The list of reasoning levels is left out when no reasoningEffort is set.
 */
function ModelChoice({ choices }: Pick<SweBenchRunner, "choices">) {
  const { t } = useTranslation();
  const { modelOptions, selectedModel, reasoningType, reasoningEffort, levels, change } = choices;
  function describe(level: ReasoningEffort): string {
    // Only the note for "on" depends on the kind of reasoning; the other levels share the same
    // notes for all models.
    const on = reasoningType === "qwen" ? "reasoningEnabled" : "extendedThinking";
    const notes: Record<string, string> = {
      on,
      off: "standardResponse",
      high: "moreThorough",
      medium: "balanced",
      low: "faster",
    };
    // The names of "on" and "off" are translated, while other levels are just capitalized: "high"
    // becomes "High", followed by the text for moreThorough.
    const name =
      level === "on" || level === "off"
        ? t(`common:toggle.${level}`)
        : level[0].toUpperCase() + level.slice(1);
    return `${name} ${t(`settings:benchmark.reasoning.${notes[level]}`, "")}`;
  }
  return (
    <Section title={t("settings:tabs.model")}>
      <p className={styles.note}>{t("settings:benchmark.modelSelectInfo")}</p>
      <div className={styles.grid}>
        <ChoiceList
          label={t("settings:tabs.model")}
          options={modelOptions}
          chosen={[selectedModel]}
          onChoose={(name) => change({ selectedModel: name })}
        />
        {reasoningEffort && (
          <ChoiceList
            label={t("settings:benchmark.reasoningLevelLabel")}
            options={levels}
            chosen={[reasoningEffort]}
            describe={describe}
            onChoose={(level) => change({ reasoningEffort: level })}
          />
        )}
      </div>
    </Section>
  );
}
