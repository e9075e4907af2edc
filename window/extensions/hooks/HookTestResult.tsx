/*
 * Runs a hook test through the host and shows its report. `useHookTest` holds the state and the
 * component here only displays it, so the owner can place the test button and the result in
 * different spots. `reset` empties the state, which also makes the result disappear.
 */
import { useState } from "react";
import type { Hook, HookTestReport } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { useTranslation } from "../../i18n";
import { CloseIcon, IconButton, Note } from "../../kit";
import { Line, Output } from "../parts/parts";
import parts from "../parts/parts.module.css";

/** Runs a hook with a sample event. */
export function useHookTest(project: string | undefined) {
  // Every update replaces the whole object, so at most one of `running`, `result` and `error` is
  // set. Starting a test therefore also clears the previous result.
  const [state, setState] = useState<{ running?: boolean; result?: HookTestReport; error?: string }>({});
  return {
    ...state,
    reset: () => setState({}),
    run(hook: Hook) {
      setState({ running: true });
      window.hooksAPI.test(hook, project).then(
        (result) => setState({ result }),
        (error) => setState({ error: getHostErrorMessage(error) }),
      );
    },
  };
}

function Outcome({ result }: { result: HookTestReport }) {
  const { t } = useTranslation();
  // `exitCode` falls back to 0 so that the text about the command has a number to show.
  const {
    error,
    timedOut,
    matched,
    actionType,
    resolvedCommand,
    exitCode = 0,
    output,
    truncated,
    complaint,
  } = result;
  // An error or a timeout replaces the rest of the outcome, including any output.
  if (error) return <div>{t("settings:hooks.test.error", { message: error })}</div>;
  if (timedOut) return <div>{t("settings:hooks.test.timedOut")}</div>;
  // Injected text is shown even if the hook didn't match, as a preview of what it would add. A
  // command's exit code and output appear only after a match, though the resolved command is shown
  // either way.
  return (
    <>
      {resolvedCommand && (
        <>
          <div>{t("settings:hooks.test.resolvedLabel")}</div>
          <Output>{resolvedCommand}</Output>
        </>
      )}
      {(matched || actionType === "inject") && (
        <>
          <div>
            {actionType === "inject"
              ? t("settings:hooks.test.injects")
              : t("settings:hooks.test.ranCommand", { code: exitCode })}
          </div>
          <Output>{output.trim() || t("settings:hooks.test.empty")}</Output>
          {truncated && <div>{t("settings:hooks.test.truncated")}</div>}
          {complaint && (
            <>
              <div>{t("settings:hooks.test.complaintLabel")}</div>
              <Output>{complaint}</Output>
            </>
          )}
        </>
      )}
    </>
  );
}

export function HookTestResult({ test: { result, error, reset } }: { test: ReturnType<typeof useHookTest> }) {
  const { t } = useTranslation();
  // Also hides the note while a test is running, since neither is set then.
  if (!result && !error) return null;
  // The accent tone needs a match without error or timeout, and an exit code that is 0 or absent.
  // A code of 1, or a failed call to the host, gives the warning tone.
  const works = result?.matched && !result.error && !result.timedOut && !result.exitCode;
  return (
    <Note tone={works ? "accent" : "warning"} className={parts.group}>
      <Line>
        <strong className={parts.grow}>{t("settings:hooks.test.heading")}</strong>
        <IconButton icon={CloseIcon} iconSize={14} label={t("common:buttons.close")} onClick={reset} />
      </Line>
      {error && <div>{t("settings:hooks.test.error", { message: error })}</div>}
      {result && (
        <>
          <div>{t(result.matched ? "settings:hooks.test.willFire" : "settings:hooks.test.wontFire")}</div>
          <Outcome result={result} />
          {result.payload && (
            <>
              <div>{t("settings:hooks.test.payloadLabel")}</div>
              <Output>{JSON.stringify(result.payload, null, 2)}</Output>
            </>
          )}
        </>
      )}
    </Note>
  );
}
