/** Explains why a task of a plan needs the user's decision. It's sent as part of a message. */
export interface EscalationBrief {
  taskId: string;
  title: string;
  isFallback: boolean;
  planContext: { mainTaskSummary: string; dependencies: PlanTaskRef[]; dependents: PlanTaskRef[] };
  task: { description: string; splitGeneration: number; refinementRounds: number };
  /**
   * The optional parts are undefined if their element is missing, but an empty string if it's
   * there without text.
   */
  issue: { reason: string; diagnosis?: string; whatToLookAt?: string; suggestedChanges?: string };
  evidence: {
    attempts: {
      n: number;
      model: string;
      status: string;
      /**
       * null if the attempt has no tests attribute or an empty one, which differs from 0 of 0
       * tests.
       */
      testResult: { passed: number; total: number } | null;
    }[];
    lastTestOutput: string | null;
    discoveryFindings: { severity: string; detail: string }[];
  };
  actionMenu: { verb: string; guidance: string }[];
}

export interface PlanTaskRef {
  id: string;
  title: string;
}

/** Reads the brief in a message's text. Returns null if there is none, or if it's broken. */
export function parseEscalationBrief(text: string): EscalationBrief | null {
  const start = text.indexOf("<dag_escalation>");
  // Searched from the opening tag on, so a closing tag earlier in the text doesn't count. Text
  // before and after the element is ignored.
  const end = start < 0 ? -1 : text.indexOf(END, start);
  if (end < 0) return null;
  const parsed = new DOMParser().parseFromString(text.slice(start, end + END.length), "application/xml");
  // DOMParser doesn't throw on malformed XML, it returns a document that contains a parsererror
  // element.
  if (parsed.querySelector("parsererror")) return null;

  /** the elements at the end of a path of tag names */
  const all = (path: string): Element[] =>
    path
      .split("/")
      .reduce<Element[]>(
        (found, name) => [...(found[0]?.children ?? [])].filter(({ tagName }) => tagName === name),
        [parsed.documentElement],
      );
  // Takes the first match. `all` follows only the first element at each step but returns every
  // match of the last one, so "evidence/attempts/attempt" finds all attempts within the first
  // "attempts".
  const optional = (path: string) => all(path)[0]?.textContent ?? undefined;
  const textAt = (path: string) => optional(path) ?? "";
  // A missing attribute becomes an empty string, so an incomplete entry is kept and not dropped.
  const pairs = (path: string, name: string) =>
    all(path).map((one) => [one.getAttribute(name) ?? "", one.textContent ?? ""]);
  const refs = (name: string) =>
    pairs(`plan-context/${name}/ref`, "id").map(([id, title]) => ({ id, title }));
  return {
    taskId: textAt("task-id"),
    title: textAt("title"),
    isFallback: textAt("fallback") === "true",
    planContext: {
      mainTaskSummary: textAt("plan-context/main-task"),
      dependencies: refs("dependencies"),
      dependents: refs("dependents"),
    },
    task: {
      description: textAt("task/description"),
      splitGeneration: toNumber(textAt("task/split-generation")),
      refinementRounds: toNumber(textAt("task/refinement-rounds")),
    },
    issue: {
      reason: textAt("issue/reason"),
      diagnosis: optional("issue/diagnosis"),
      whatToLookAt: optional("issue/what-to-look-at"),
      suggestedChanges: optional("issue/suggested-changes"),
    },
    evidence: {
      attempts: all("evidence/attempts/attempt").map((attempt) => {
        const [n, model, status, tests] = ["n", "model", "status", "tests"].map(
          (name) => attempt.getAttribute(name) ?? "",
        );
        // "7/9" gives passed 7 and total 9, and "7" alone leaves total at 0. An empty attribute
        // would read as 0 passed, so the next line tests the text itself to return null.
        const [passed, total = 0] = tests.split("/").map(toNumber);
        return { n: toNumber(n), model, status, testResult: tests ? { passed, total } : null };
      }),
      lastTestOutput: optional("evidence/last-test-output") ?? null,
      discoveryFindings: pairs("evidence/discovery-findings/finding", "severity").map(
        ([severity, detail]) => ({ severity, detail }),
      ),
    },
    actionMenu: pairs("action-menu/action", "verb").map(([verb, guidance]) => ({ verb, guidance })),
  };
}

/**
 * Declared below the function that uses it, which works as long as that is called after the module
 * has been evaluated.
 */
const END = "</dag_escalation>";
/**
 * Missing or unreadable counts become 0, and so does "Infinity", so the brief never contains NaN.
 */
const toNumber = (text: string): number => (Number.isFinite(Number(text)) ? Number(text) : 0);
