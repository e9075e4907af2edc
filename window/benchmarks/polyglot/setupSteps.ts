import { BENCHMARKS_FOLDER, BUILDER_IMAGE, EXERCISES_FOLDER } from "../../../contract";
import { POLYGLOT_DOCKERFILE, POLYGLOT_TEST_SCRIPTS } from "./builderFiles";

export const EXERCISES_ADDRESS = "https://github.com/Aider-AI/polyglot-benchmark";

export const benchmarkFolder = (project: string): string =>
  `${project}/${BENCHMARKS_FOLDER}/${EXERCISES_FOLDER}`;

type Print = (text: string) => void;

async function hasTool(tool: string): Promise<boolean> {
  const answer = await window.bgcmdAPI
    .runOnce(`${tool} --version`, { cwd: "/", timeoutMs: 5000 })
    .catch(() => null);
  return (
    answer !== null && /version/i.test(answer.stdout) && !/not found|is not recognized/i.test(answer.stderr)
  );
}

/** Answers the exit code. A quick command's output and end can come before its id does. */
async function runStreaming(command: string, cwd: string, print: Print): Promise<number | null> {
  const { onData, onExit } = window.bgcmdAPI;
  const started = window.bgcmdAPI.runStreaming(command, { cwd }).catch((error: Error) => error);
  const ifOwn = (id: string, use: () => void) => void started.then((own) => own === id && use());
  const subscriptions = [onData(({ id, data }) => ifOwn(id, () => print(data)))];
  try {
    return await new Promise((resolve, reject) => {
      subscriptions.push(onExit(({ id, exitCode }) => ifOwn(id, () => resolve(exitCode))));
      void started.then((own) => own instanceof Error && reject(own));
    });
  } finally {
    for (const unsubscribe of subscriptions) unsubscribe();
  }
}

/** No path of the user's stands in it, so nothing needs quoting. It ends with git's exit code. */
const cloneCommand = (): string =>
  window.hostAPI.platform === "win32"
    ? `cd & rmdir /S /Q ${EXERCISES_FOLDER} 2>nul & git clone -- "${EXERCISES_ADDRESS}" ${EXERCISES_FOLDER}`
    : `echo "CWD: $PWD" && rm -rf ${EXERCISES_FOLDER} && git clone -- "${EXERCISES_ADDRESS}" ${EXERCISES_FOLDER}`;

/** In their order. A step throws its reason. */
export const SETUP_STEPS = [
  {
    id: "check",
    label: "settings:benchmark.step.checkTools",
    begins: "Checking requirements: git and docker...",
    ends: "Requirements check passed.",
    during: "checks",
    async run() {
      const tools = ["git", "docker"];
      const found = await Promise.all(tools.map(hasTool));
      const missing = tools.filter((_, index) => !found[index]);
      if (missing.length) throw new Error(`Missing tools: ${missing.join(" ")}`);
    },
  },
  {
    id: "build",
    label: "settings:benchmark.step.buildDockerImage",
    begins: "Building docker image (this can take several minutes)...",
    ends: "Docker image built successfully.",
    during: "docker build",
    async run(project: string, print: Print) {
      const folder = benchmarkFolder(project);
      // Writing makes the folders, and the image makes the scripts executable.
      for (const [name, text] of Object.entries(POLYGLOT_TEST_SCRIPTS))
        await window.hostAPI.writeFileContent(`${folder}/test-scripts/${name}`, text);
      await window.hostAPI.writeFileContent(`${folder}/Dockerfile.temp`, POLYGLOT_DOCKERFILE);
      const code = await runStreaming(`docker build -f Dockerfile.temp -t ${BUILDER_IMAGE} .`, folder, print);
      if (code !== 0) throw new Error("Docker image build failed.");
    },
  },
  {
    id: "download",
    label: "settings:benchmark.step.downloadExercises",
    begins: "Downloading exercises repository...",
    ends: "Requirements setup successful.",
    during: "exercises download",
    async run(project: string, print: Print) {
      const code = await runStreaming(cloneCommand(), `${project}/${BENCHMARKS_FOLDER}`, print);
      if (code !== 0) throw new Error("Error fetching the exercise codes.");
    },
  },
] as const;
