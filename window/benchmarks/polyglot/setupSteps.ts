import { BENCHMARKS_FOLDER, BUILDER_IMAGE, EXERCISES_FOLDER } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { POLYGLOT_DOCKERFILE, POLYGLOT_TEST_SCRIPTS } from "./builderFiles";

export const EXERCISES_ADDRESS = "https://github.com/Aider-AI/polyglot-benchmark";

export const benchmarkFolder = (project: string): string =>
  `${project}/${BENCHMARKS_FOLDER}/${EXERCISES_FOLDER}`;

export interface ProbeResult {
  ok: boolean;
  message: string;
}

export interface StepContext {
  project: string;
  repoUrl: string;
  print(text: string): void;
  /** called with the id of each long command, so that it can be stopped */
  onJob(id: string): void;
}

const NO_PROJECT = "No project is open. Please open a project first.";
const PROBE = { cwd: "/", timeoutMs: 5000 };
const isWindows = () => window.hostAPI.platform === "win32";

export const failedWith = (error: unknown): ProbeResult => ({
  ok: false,
  message: getHostErrorMessage(error),
});

export const probeTool = (tool: "git" | "docker"): Promise<ProbeResult> =>
  window.bgcmdAPI.runOnce(`${tool} --version`, PROBE).then(
    ({ stdout, stderr }) => ({
      ok: /version/i.test(stdout) && !/not found|is not recognized/i.test(stderr),
      message: `${stdout}\n${stderr}`.trim(),
    }),
    failedWith,
  );

export const probeImage = (): Promise<ProbeResult> =>
  window.bgcmdAPI
    .runOnce(`docker images ${BUILDER_IMAGE} --format "{{.Repository}}"`, PROBE)
    .then(({ stdout }) => {
      const ok = stdout.trim() === BUILDER_IMAGE;
      return { ok, message: `Docker image ${BUILDER_IMAGE} ${ok ? "found" : "not found"}` };
    }, failedWith);

export async function probeExercises(project: string): Promise<ProbeResult> {
  if (!project) return { ok: false, message: "No project is open" };
  const ok = await window.hostAPI.readDirectory(benchmarkFolder(project)).then(
    () => true,
    () => false,
  );
  return { ok, message: `Exercise repository ${ok ? "found" : "not found"}` };
}

/**
 * Returns the exit code. Events are handled only after the command's id has arrived, which can be later than the end of
 * a quick command.
 */
async function runStreaming(
  command: string,
  cwd: string,
  { print, onJob }: StepContext,
): Promise<number | null> {
  const { onData, onExit } = window.bgcmdAPI;
  const started = window.bgcmdAPI.runStreaming(command, { cwd }).catch((error: Error) => error);
  const ifOwn = (id: string, use: () => void) => void started.then((own) => own === id && use());
  const subscriptions = [onData(({ id, data }) => ifOwn(id, () => print(data)))];
  try {
    return await new Promise((resolve, reject) => {
      subscriptions.push(onExit(({ id, exitCode }) => ifOwn(id, () => resolve(exitCode))));
      void started.then((own) => (own instanceof Error ? reject(own) : onJob(own)));
    });
  } finally {
    for (const unsubscribe of subscriptions) unsubscribe();
  }
}

/** The command fails if git fails. The Windows command line has no safe quoting, so special characters are encoded. */
function cloneCommand(repoUrl: string): string {
  const encoded = (mark: string) => `%${mark.charCodeAt(0).toString(16).padStart(2, "0")}`;
  if (!isWindows())
    return `echo "CWD: $PWD" && mkdir -p ${BENCHMARKS_FOLDER} && cd ./${BENCHMARKS_FOLDER} && rm -rf ${EXERCISES_FOLDER} && git clone -- "${repoUrl.replace(/["$`\\]/g, "\\$&")}" ${EXERCISES_FOLDER}`;
  const clone = `${BENCHMARKS_FOLDER}\\${EXERCISES_FOLDER}`;
  return `cd & rmdir /S /Q ${clone} 2>nul & git clone -- "${repoUrl.replace(/["%\r\n]/g, encoded)}" ${clone}`;
}

/**
 * Refuses a link in place of the folder: a cloned project could contain one, and these steps delete and write files in
 * it.
 */
async function refuseLinkedFolder(project: string): Promise<void> {
  if (isWindows()) return;
  const { exitCode } = await window.bgcmdAPI.runOnce(`[ ! -L ${BENCHMARKS_FOLDER} ]`, { cwd: project });
  if (exitCode !== 0) throw new Error(`${BENCHMARKS_FOLDER} is a link. Remove it from the project first.`);
}

export async function buildImage(context: StepContext): Promise<void> {
  const { project } = context;
  if (!project) throw new Error(NO_PROJECT);
  await refuseLinkedFolder(project);
  const folder = benchmarkFolder(project);
  // Removes links with these names, which a cloned project could contain. Otherwise the files would be written to the
  // links' targets.
  if (!isWindows()) {
    const clear = `d=${BENCHMARKS_FOLDER}/${EXERCISES_FOLDER}; if [ -L $d ]; then rm $d; else rm -rf $d/Dockerfile.temp $d/test-scripts; fi`;
    const { exitCode, stderr } = await window.bgcmdAPI.runOnce(clear, { cwd: project });
    if (exitCode !== 0) throw new Error(stderr.trim());
  }
  // Writing a file also makes its folder. The image makes the scripts executable.
  for (const [name, text] of Object.entries(POLYGLOT_TEST_SCRIPTS))
    await window.hostAPI.writeFileContent(`${folder}/test-scripts/${name}`, text);
  await window.hostAPI.writeFileContent(`${folder}/Dockerfile.temp`, POLYGLOT_DOCKERFILE);
  const code = await runStreaming(`docker build -f Dockerfile.temp -t ${BUILDER_IMAGE} .`, folder, context);
  if (code !== 0) throw new Error("Docker image build failed.");
}

export async function cloneExercises(context: StepContext): Promise<void> {
  if (!context.project) throw new Error(NO_PROJECT);
  await refuseLinkedFolder(context.project);
  const code = await runStreaming(cloneCommand(context.repoUrl), context.project, context);
  if (code !== 0) throw new Error("Error fetching the exercise codes.");
}

/** All steps in order. A step that fails throws the reason. */
export const SETUP_STEPS = [
  {
    id: "check",
    label: "settings:benchmark.step.checkTools",
    begins: "Checking requirements: git and docker...",
    ends: "Requirements check passed.",
    during: "checks",
    async run() {
      const tools = ["git", "docker"] as const;
      const found = await Promise.all(tools.map(probeTool));
      const missing = tools.filter((_, index) => !found[index].ok);
      if (missing.length) throw new Error(`Missing tools: ${missing.join(" ")}`);
    },
  },
  {
    id: "build",
    label: "settings:benchmark.step.buildDockerImage",
    begins: "Building docker image (this can take several minutes)...",
    ends: "Docker image built successfully.",
    during: "docker build",
    run: buildImage,
  },
  {
    id: "download",
    label: "settings:benchmark.step.downloadExercises",
    begins: "Downloading exercises repository...",
    ends: "Requirements setup successful.",
    during: "exercises download",
    run: cloneExercises,
  },
] as const;
