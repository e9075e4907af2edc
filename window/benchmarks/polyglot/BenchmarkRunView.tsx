/*
 * Lets the user pick a benchmark and shows what belongs to it. For the polyglot exercises, that is
 * a description, the set-up of the machine and the form for a run; the other benchmark has its own
 * view. One hook call at the top holds the form and the set-up, and its state and actions are
 * handed to both sections. Changes go back through these actions, and the start button stays
 * disabled until the hook says that a run is possible.
 */
import { useId, useLayoutEffect, useRef } from "react";
import { POLYGLOT_LANGUAGES } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, InlineResultLine, Input, PlayIcon, Select, Spinner } from "../../kit";
import styles from "../benchmarks.module.css";
import { ChoiceList, NumberChoice, OutsideLink, Section, TickBox, upTo } from "../parts";
import { SweBenchRunnerView } from "../swebench/SweBenchRunnerView";
import { SETUP_STEPS } from "./setupSteps";
import { useBenchmarkRunSetup } from "./useBenchmarkRunSetup";

/**
 * The pair of state and actions that the hook returns, passed on whole so that each section can
 * take what it needs.
 */
type Setup = { setup: ReturnType<typeof useBenchmarkRunSetup> };
/**
 * Called with the new run's id after the host has created the run and its status has been set to
 * running.
 */
type Starts = { onRunStarted(uid: string): void };

/**
 * Each row starts with a field of the form, which also serves as the checkbox's id. The other
 * three are the translation keys of the title, label and note. The constant type keeps the exact
 * field names, so that the value can be looked up in the state by them.
 */
const SWITCHES = [
  ["activateChatTab", "chatTabBehaviorLabel", "openInNewTab", "chatTabBehaviorDescription"],
  ["buildAndTest", "buildAndTestLabel", "buildAndTestCheckbox", "buildAndTestDescription"],
  ["shuffleArtifacts", "shuffleArtifactsLabel", "shuffleArtifactsCheckbox", "shuffleArtifactsDescription"],
] as const;

export function BenchmarkRunView({ project, onRunStarted }: Starts & { project: string }) {
  const { t } = useTranslation();
  // Called once for both sections. With a call in each, the form, typed name and start error would
  // be separate copies, and a change in one section wouldn't reach the other.
  const setup = useBenchmarkRunSetup(project);
  const [{ selectedBenchmark }, { change }] = setup;
  return (
    <>
      <Select
        className={styles.wide}
        aria-label={t("settings:tabs.benchmark.alt")}
        value={selectedBenchmark}
        onChange={(event) => change({ selectedBenchmark: event.target.value })}
      >
        <option value="">{t("settings:benchmark.selectBenchmarkPlaceholder")}</option>
        <option value="aider_polyglot">{t("settings:benchmark.aiderPolyglotOption")}</option>
        <option value="swe_bench_pro">{t("settings:benchmark.sweBenchProOption")}</option>
      </Select>
      {selectedBenchmark === "swe_bench_pro" && <SweBenchRunnerView />}
      {selectedBenchmark === "aider_polyglot" && (
        <>
          <Section title={t("settings:benchmark.descriptionTitle")}>
            <p className={styles.note}>
              {t("settings:benchmark.aiderDescription")}{" "}
              <OutsideLink href="https://aider.chat/2024/12/21/polyglot.html">
                {t("settings:benchmark.aiderPostLink")}
              </OutsideLink>
              .
            </p>
          </Section>
          <Requirements setup={setup} />
          <RunConfiguration setup={setup} onRunStarted={onRunStarted} />
        </>
      )}
    </>
  );
}

/**
 * While the machine isn't set up, lists the steps with their status. Afterwards a success line
 * replaces them, with a button for the log if there is one. Before success the log area is shown
 * even when empty, with a placeholder. The set-up can be repeated after success, but not while it
 * is running.
 */
function Requirements({ setup: [state, actions] }: Setup) {
  const { t } = useTranslation();
  const { setupState, isSetUp, setupStepStatus, setupLog, showSetupLogs } = state;
  const isRunning = setupState === "running";
  const log = useRef<HTMLPreElement>(null);
  // Keeps the newest output in view. It runs after the new text is in the page but before it is
  // painted, so the log doesn't visibly jump. When the log is hidden, there is no element and
  // nothing happens.
  useLayoutEffect(() => {
    if (setupLog) log.current?.scrollTo({ top: log.current.scrollHeight });
  }, [setupLog]);
  return (
    <Section title={t("settings:benchmark.requirementsTitle")}>
      <p className={styles.note}>{t("settings:benchmark.requirementsInfo")}</p>
      <div className={styles.row}>
        <Button
          variant={isSetUp ? "secondary" : "primary"}
          disabled={isRunning}
          onClick={actions.handleSetupRequirements}
        >
          {t(isRunning ? "settings:benchmark.settingUp" : "settings:benchmark.setupRequirements")}
        </Button>
      </div>
      {isSetUp ? (
        <div className={styles.spread}>
          <span role="status" data-tone="success">
            {t("settings:benchmark.setupSuccess")}
          </span>
          {setupLog && (
            <Button variant="quiet" onClick={() => actions.setShowSetupLogs(!showSetupLogs)}>
              {t(showSetupLogs ? "settings:benchmark.hideLogs" : "settings:benchmark.showLogs")}
            </Button>
          )}
        </div>
      ) : (
        SETUP_STEPS.map(({ id, label }) => {
          // A step that hasn't begun has no status and gets the idle tone. A running step has no
          // tone, but a spinner.
          const status = setupStepStatus[id];
          return (
            <div
              key={id}
              className={styles.row}
              data-tone={status ? { running: undefined, ok: "success", failed: "error" }[status] : "idle"}
            >
              {status === "running" && <Spinner size={12} />}
              <span className={styles.grows}>{t(label)}</span>
              {status === "ok" && t("settings:benchmark.statusOk")}
              {status === "failed" && t("settings:benchmark.statusFailed")}
            </div>
          );
        })
      )}
      {showSetupLogs && (!isSetUp || setupLog) && (
        <pre ref={log} className={styles.log}>
          {setupLog ||
            t(
              isRunning ? "settings:benchmark.settingUpRequirements" : "settings:benchmark.outputPlaceholder",
            )}
        </pre>
      )}
    </Section>
  );
}

/**
 * The model lists allow one choice each, so a click replaces the model, while languages are
 * toggled. All fields except the test name go through the same change action. The name has its
 * own, because it is otherwise proposed from the other values.
 */
function RunConfiguration({ setup: [state, actions], onRunStarted }: Setup & Starts) {
  const { t } = useTranslation();
  const nameId = useId();
  const { change } = actions;
  const { selectedLanguages, modelOptions } = state;
  // Keeps at least one language chosen. If only "javascript" is chosen, a click on it leaves no
  // others and is ignored, while a click on "go" gives "javascript", "go". The length tells
  // whether the language was chosen: if filtering removed nothing, it is added at the end.
  function toggleLanguage(language: string): void {
    const others = selectedLanguages.filter((one) => one !== language);
    if (others.length === selectedLanguages.length) change({ selectedLanguages: [...others, language] });
    else if (others.length) change({ selectedLanguages: others });
  }
  return (
    <Section title={t("settings:benchmark.runConfigureTitle")}>
      <p className={styles.note}>{t("settings:benchmark.runConfigureInfo")}</p>
      <div className={styles.grid}>
        <ChoiceList
          label={t("settings:benchmark.languagesLabel")}
          options={POLYGLOT_LANGUAGES}
          chosen={selectedLanguages}
          onChoose={toggleLanguage}
        />
        <ChoiceList
          label={t("settings:benchmark.smallModelsLabel")}
          options={modelOptions}
          chosen={[state.selectedSmallModel]}
          onChoose={(selectedSmallModel) => change({ selectedSmallModel })}
        />
        <ChoiceList
          label={t("settings:benchmark.largeModelsLabel")}
          options={modelOptions}
          chosen={[state.selectedLargeModel]}
          onChoose={(selectedLargeModel) => change({ selectedLargeModel })}
        />
        <div className={styles.field}>
          <label htmlFor={nameId}>{t("settings:benchmark.testNameLabel")}</label>
          <Input
            id={nameId}
            value={state.testName}
            onChange={(event) => actions.setTestName(event.target.value)}
          />
        </div>
        <NumberChoice
          label={t("settings:benchmark.parallelChatsLabel")}
          options={upTo(20)}
          value={state.parallelChats}
          onChange={(parallelChats) => change({ parallelChats })}
        />
        <NumberChoice
          label={t("settings:benchmark.maxAttemptsLabel")}
          options={upTo(10)}
          value={state.maxAttempts}
          onChange={(maxAttempts) => change({ maxAttempts })}
        />
        {SWITCHES.map(([id, title, label, note]) => (
          <TickBox
            key={id}
            id={id}
            title={t(`settings:benchmark.${title}`)}
            label={t(`settings:benchmark.${label}`)}
            note={t(`settings:benchmark.${note}`)}
            value={state[id]}
            onChange={(isOn) => change({ [id]: isOn })}
          />
        ))}
      </div>
      {state.startError && <InlineResultLine tone="error">{state.startError}</InlineResultLine>}
      <Button
        className={styles.centred}
        variant="primary"
        busy={state.isStarting}
        disabled={!actions.canRunBenchmark}
        title={state.isSetUp ? undefined : t("settings:benchmark.requirementsInfo")}
        onClick={() => actions.handleRunBenchmark(onRunStarted)}
      >
        <PlayIcon size={14} />
        {t("settings:benchmark.runBenchmarkTab")}
      </Button>
    </Section>
  );
}
