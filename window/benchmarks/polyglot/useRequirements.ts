/*
 * Tracks whether git, docker, the benchmark image and the exercises are present, and runs the two
 * steps that supply the image and the exercises. A check and a step write to the same status
 * fields, so the later writer decides whether that requirement passes. The log and the state
 * belong to the steps alone; a check leaves them as they are. Callers get a pair: the values to
 * show, then the handlers to call.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import {
  buildImage,
  cloneExercises,
  failedWith,
  type ProbeResult,
  probeExercises,
  probeImage,
  probeTool,
  type StepContext,
} from "./setupSteps";

/** Keeps only the end of the log, because building an image prints megabytes. */
export const appendOutput = (log: string, text: string): string => (log + text).slice(-200_000);

/** A step that can be run alone. Starting it again stops its command and ignores the old result. */
function useStep(run: (context: StepContext) => Promise<void>, success: string) {
  const [status, setStatus] = useState<ProbeResult | null>(null);
  const [output, setOutput] = useState("");
  const [state, setState] = useState<"idle" | "building" | "built" | "failed">("idle");
  const latest = useRef<{ job?: string }>({});
  async function start(project: string, repoUrl: string): Promise<void> {
    const { job } = latest.current;
    const own: typeof latest.current = {};
    // The new token is in place before the first await. From here on, whatever the earlier run
    // prints or returns no longer matches `latest.current` and is dropped.
    latest.current = own;
    setStatus(null);
    setOutput("");
    setState("building");
    // A failed kill is ignored so that it can't block the new start. If the earlier run hasn't
    // reported a job yet, there is nothing to kill and only its results are dropped.
    if (job) await window.bgcmdAPI.kill(job).catch(() => {});
    const result = await run({
      project,
      repoUrl,
      print: (text) => latest.current === own && setOutput((log) => appendOutput(log, text)),
      // The id goes into this run's own token, not into `latest.current`, so a late report from a
      // replaced run can't overwrite the id of its successor.
      onJob: (id) => Object.assign(own, { job: id }),
    }).then(() => ({ ok: true, message: success }), failedWith);
    if (latest.current !== own) return;
    setStatus(result);
    setState(result.ok ? "built" : "failed");
  }
  return { status, setStatus, output, state, start };
}

async function buildInClone(context: StepContext): Promise<void> {
  // An empty project skips this check and goes straight to the build.
  if (context.project && !(await probeExercises(context.project)).ok)
    throw new Error("Benchmark directory not found. Please download the benchmark first.");
  await buildImage(context);
}

/** Which requirements for the exercises are installed, with separate steps for the image and the exercises. */
export function useRequirements(project: string, repoUrl: string, isChosen: boolean) {
  const [checking, setChecking] = useState(false);
  const [[gitStatus, dockerStatus], setTools] = useState<(ProbeResult | null)[]>([null, null]);
  const build = useStep(buildInClone, "Docker image built successfully.");
  const download = useStep(cloneExercises, "Successfully downloaded the exercise codes.");
  // The setters keep their identity between renders, while `build` and `download` are new objects
  // each time. Depending on those objects would give runCheck a new identity on each render and
  // make the effect below check again endlessly.
  const [setImage, setExercises] = [build.setStatus, download.setStatus];

  const runCheck = useCallback(async () => {
    setChecking(true);
    const [git, docker, image, exercises] = await Promise.all([
      probeTool("git"),
      probeTool("docker"),
      probeImage(),
      probeExercises(project),
    ]);
    setTools([git, docker]);
    setImage(image);
    setExercises(exercises);
    setChecking(false);
  }, [project, setImage, setExercises]);
  useEffect(() => {
    // Choosing the exercises starts a check, and so does a change of project while they are
    // chosen.
    if (isChosen) void runCheck();
  }, [isChosen, runCheck]);

  // A status that is still null, before the first check or while a step runs, counts as not
  // passed.
  const gitDockerPassed = Boolean(gitStatus?.ok && dockerStatus?.ok);
  const dockerImagePassed = Boolean(build.status?.ok);
  const exercisesPassed = Boolean(download.status?.ok);
  return [
    {
      checking,
      gitStatus,
      dockerStatus,
      gitDockerPassed,
      dockerImagePassed,
      exercisesPassed,
      requirementsPassed: gitDockerPassed && dockerImagePassed && exercisesPassed,
      dockerBuildStatus: build.status,
      dockerBuildOutput: build.output,
      dockerBuildState: build.state,
      downloading: download.state === "building",
      downloadStatus: download.status,
      downloadOutput: download.output,
    },
    {
      runCheck,
      handleDockerBuild: () => build.start(project, repoUrl),
      handleDownloadExercises: () => download.start(project, repoUrl),
    },
  ] as const;
}
