/** Benchmark runs with the polyglot exercises. Each exercise of a run is a case: a model solves it in its own chat. */

export const POLYGLOT_LANGUAGES = ["python", "cpp", "go", "java", "javascript", "rust"];
/** the image in which the exercises' tests run */
export const BUILDER_IMAGE = "vantre-builder";
/** a folder in the project, with the exercises' clone and a folder for each run */
export const BENCHMARKS_FOLDER = "tmp.benchmarks";
export const EXERCISES_FOLDER = "polyglot-benchmark";

export interface BenchmarkRunConfig {
  runName: string;
  /** the name that the user gave, before the host made it unique; a restarted run uses it again */
  wantedName?: string;
  runUid: string;
  runTimestamp: number;
  suite: string;
  languages: string[];
  smallModels: string[];
  largeModels: string[];
  benchmarkDir: string;
  runDir: string;
  /** how many cases are worked on at a time */
  chatSessions: number;
  docker: { containerName: string };
  repoUrl?: string;
  maxAttempts?: number;
  activateChatTab?: boolean;
  buildAndTest: boolean;
  shuffleArtifacts: boolean;
}

export type BenchmarkRunStatus = "queued" | "running" | "paused" | "completed" | "failed" | "error";

export interface BenchmarkRun {
  uid: string;
  run_name: string;
  suite: string;
  /** this and the next two are lists as JSON text */
  selected_languages: string;
  small_models: string;
  large_models: string;
  chat_sessions: number;
  repo_url: string;
  docker_container: string;
  build_and_test: number;
  shuffle_artifacts: number;
  benchmark_dir: string;
  run_dir: string;
  /** a JSON file with the run's `BenchmarkRunConfig` */
  manifest_path: string;
  /** the folder of the project in whose windows the cases' chats run */
  project: string;
  status: BenchmarkRunStatus;
  /** why the host paused the run; missing if the user paused it */
  pause_reason?: string;
  started_at?: number;
}

/** The `pause_reason` when no window shows the run's project. Windows translate it. */
export const NO_WINDOW = "no-window";
/** Start of the `pause_reason` when the model request of a case failed. The provider's error follows. */
export const PROMPT_FAILED = "prompt-failed: ";

export interface BenchmarkCase {
  id: number;
  problem_slug: string;
  language: string;
  status: string;
  /** `BenchmarkCaseMetrics` as JSON text, or empty */
  metrics_json: string;
  /** `BenchmarkErrorSummary` as JSON text, or empty */
  error_summary_json: string;
}

export interface BenchmarkCaseMetrics {
  outerAttempt?: number;
  attempt?: number;
  passedAttempt?: number;
  /** set once tests have run */
  maxAttempts?: number;
  /** never set if the tests ran and failed */
  error?: string;
  /** in dollars */
  totalPromptCost?: number;
  totalLlmTimeSec?: number;
}

export interface BenchmarkErrorSummary {
  totalErrors: number;
  errorTypes: Record<string, number>;
}

export interface BenchmarkCasePatch {
  status?: string;
  metrics?: BenchmarkCaseMetrics;
}

export interface BenchmarkRunDetail {
  run: BenchmarkRun;
  cases: BenchmarkCase[];
}

export interface BenchmarkRunStatusEvent {
  runUid: string;
  status: BenchmarkRunStatus;
  ts?: number;
}

export interface BenchmarkCaseStatusEvent {
  runUid: string;
  caseId: number;
  status: string;
  caseData?: BenchmarkCase;
}

export interface CaseChat {
  projectPath: string;
  chatId: string;
}

export interface AddContextFilesRequest extends CaseChat {
  artifact: { models: { large: string[]; small: string[] } };
  context?: { contextFilePaths: string[] };
}

export interface RunArtifactChatRequest extends CaseChat {
  artifact: { language: string; problemSlug: string; runUid: string };
  context?: { promptText: string };
  caseId: number;
  runUid: string;
}

export interface FollowupPromptRequest extends CaseChat {
  promptText: string;
  runUid: string;
  caseId: number;
}

/** The title of a case's chat. The results view finds the chat by it, so another title would hide older chats. */
export const caseChatTitle = (run: BenchmarkRun, { language, problem_slug }: BenchmarkCase): string =>
  `Benchmark Polyglot - ${language || "unknown"} - ${problem_slug || "unknown"} - ${run.run_name || "Run"}`;

/** A case's folder within the run's folder. Its `codes/` holds the model's files, and its `log/` the tests' output. */
export const experimentFolder = (language: string, slug: string): string => `experiments/${language}/${slug}`;

interface Spending {
  cost?: { amount?: number };
  discardedCost?: number;
  processingTime?: number;
}

/** What the replies of a chat have cost, in dollars and seconds. */
export function sumReplies(messages: readonly { isUser?: boolean; messageData?: unknown }[]) {
  const replies = messages.filter(({ isUser }) => !isUser).map((one) => (one.messageData ?? {}) as Spending);
  const sum = (terms: (number | undefined)[]) =>
    terms.reduce<number>((total, term) => total + (Number.isFinite(term) ? (term as number) : 0), 0);
  return {
    totalCost: sum(replies.flatMap(({ cost, discardedCost }) => [cost?.amount, discardedCost])),
    totalTimeSec: sum(replies.map(({ processingTime }) => processingTime)) / 1000,
    prompts: replies.length,
  };
}
