/*
 * Gathers what is known about a stuck task into a brief, turns that brief into indented XML, and
 * words the instruction that sends the planning chat to settle the task with the user. The brief
 * is a snapshot of the orchestrator's entry and the plan's session, and nothing here changes
 * either. The small helpers below return text or lists of lines, which the serializer nests into
 * sections. The instruction refers to the brief "above", so it has to come after the XML in the
 * chat.
 */
import { escapeMarkup } from "../../../contract";
import type { EscalationBrief } from "../../transcript";
import { type DagSession, judgementOf } from "../store/session";
import type { ResolutionPosition } from "../store/taskTree";
import { MOST_SPLIT_GENERATIONS } from "./decisions";
import type { DagTaskEntry } from "./entry";

/**
 * Counted after the forbidden characters are removed but before escaping, so the XML text can be
 * longer. The beginning of the output is kept.
 */
const LONGEST_OUTPUT = 2000;

/**
 * The filter in `buildEscalationBrief` compares these verbs as literal strings, so a renamed verb
 * would no longer be held back.
 */
const ACTION_MENU = [
  { verb: "retry", guidance: "Re-run the implementation from scratch. To add hints, edit the task." },
  { verb: "edit", guidance: "Refine the task description, then re-run discovery and implementation." },
  { verb: "split", guidance: "Break this task into smaller, independently-testable subtasks." },
  { verb: "add-prerequisite", guidance: "Insert a new prerequisite task that this one depends on." },
  { verb: "skip", guidance: "Mark this task done and unblock its dependents (use with care)." },
];

/** Everything that the user and the planning chat need to decide about a stuck task. */
export function buildEscalationBrief(
  entry: DagTaskEntry,
  { tasks, mainTaskSummary }: DagSession,
): EscalationBrief {
  const { taskId, description, refinementRounds } = entry;
  // A task that is missing from the session counts as generation 0 without dependencies, so the
  // brief can still be built.
  const { dependencies = [], splitGeneration = 0 } = tasks.get(taskId) ?? {};
  // Falls back to the id, so a reference to an unknown task still has a text.
  const refTo = (id: string) => ({ id, title: tasks.get(id)?.title ?? id });
  // Tasks store only what they depend on, so the reverse direction takes a scan. It finds direct
  // dependents only: if C needs B and B needs A, the brief for A lists B.
  const dependents = [...tasks.values()].filter((task) => task.dependencies.includes(taskId));
  const judged = judgementOf(entry.revisionVerdict);
  // The judgement is spread after `reason`, so a reason of its own would replace the entry's.
  // Without one, `isFallback` is true. Empty test output becomes null and later gets no line. A
  // task of generation 2 isn't offered a split, since 2 < 2 is false, and a task with `pauseInfo`
  // isn't offered a retry.
  return {
    taskId,
    title: refTo(taskId).title,
    isFallback: !judged,
    planContext: {
      mainTaskSummary,
      dependencies: dependencies.map(refTo),
      dependents: dependents.map(({ id }) => refTo(id)),
    },
    task: { description, splitGeneration, refinementRounds },
    issue: { reason: entry.failureReason?.trim() || "Escalated to human review.", ...judged },
    evidence: {
      attempts: entry.implementationAttempts.map(({ attempt, modelPreset, status, testResult }) => ({
        n: attempt,
        model: modelPreset.displayName || modelPreset.name,
        status,
        testResult: testResult && { passed: testResult.passed, total: testResult.total },
      })),
      lastTestOutput: sanitizeXmlText(entry.lastTestResult?.rawOutput ?? "").slice(0, LONGEST_OUTPUT) || null,
      discoveryFindings: entry.findings.map(({ severity, detail }) => ({ severity, detail })),
    },
    actionMenu: ACTION_MENU.filter(
      ({ verb }) =>
        (verb !== "split" || splitGeneration < MOST_SPLIT_GENERATIONS) &&
        (verb !== "retry" || !entry.pauseInfo),
    ),
  };
}

/** Removes characters that XML doesn't allow. */
const sanitizeXmlText = (text: string): string =>
  text.replace(/[^\t\n\r -\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu, "");

/**
 * Cleans again because the cut at `LONGEST_OUTPUT` can leave half of a surrogate pair, which XML
 * doesn't allow. `String` turns 0 and false into text, so they are written like other values.
 */
const escapeXmlText = (value: unknown): string => escapeMarkup(sanitizeXmlText(String(value)));

/**
 * The leading space lets attributes be joined directly. Quotes are replaced last, so
 * `escapeMarkup` never sees the new `&quot;`.
 */
const attribute = (name: string, value: unknown): string =>
  ` ${name}="${escapeXmlText(value).replaceAll('"', "&quot;")}"`;

/** One line of XML for a value, or none if the value is missing. */
const element = (name: string, value: unknown, attributes = ""): string[] =>
  value === undefined || value === null ? [] : [`<${name}${attributes}>${escapeXmlText(value)}</${name}>`];

/**
 * Puts all items on one line. An empty list still writes its opening and closing tags.
 */
const list = (name: string, items: string[]): string => `<${name}>${items.join("")}</${name}>`;

/**
 * `flat` drops the empty arrays of missing elements. Each enclosing block adds two spaces, so a
 * line inside two blocks gets four. In a text with line breaks only the first line is indented,
 * which leaves test output as it was.
 */
const block = (name: string, ...lines: (string | string[])[]): string[] => [
  `<${name}>`,
  ...lines.flat().map((line) => `  ${line}`),
  `</${name}>`,
];

/** `parseEscalationBrief` in the transcript reads this format. */
export function serializeEscalationBrief({
  planContext,
  task,
  issue,
  evidence,
  ...brief
}: EscalationBrief): string {
  const refs = (refs: { id: string; title: string }[]) =>
    refs.flatMap(({ id, title }) => element("ref", title, attribute("id", id)));
  // An attempt without a test result has no `tests` attribute; one with 3 of 5 tests passed gets
  // `tests="3/5"`.
  const attempts = evidence.attempts.map(({ n, model, status, testResult }) => {
    const tests = testResult ? attribute("tests", `${testResult.passed}/${testResult.total}`) : "";
    return `<attempt${attribute("n", n)}${attribute("model", model)}${attribute("status", status)}${tests}/>`;
  });
  return block(
    "dag_escalation",
    element("task-id", brief.taskId),
    element("title", brief.title),
    element("fallback", brief.isFallback),
    block(
      "plan-context",
      element("main-task", planContext.mainTaskSummary),
      list("dependencies", refs(planContext.dependencies)),
      list("dependents", refs(planContext.dependents)),
    ),
    block(
      "task",
      element("description", task.description),
      element("split-generation", task.splitGeneration),
      element("refinement-rounds", task.refinementRounds),
    ),
    block(
      "issue",
      element("reason", issue.reason),
      element("diagnosis", issue.diagnosis),
      element("what-to-look-at", issue.whatToLookAt),
      element("suggested-changes", issue.suggestedChanges),
    ),
    block(
      "evidence",
      list("attempts", attempts),
      element("last-test-output", evidence.lastTestOutput),
      list(
        "discovery-findings",
        evidence.discoveryFindings.flatMap(({ severity, detail }) =>
          element("finding", detail, attribute("severity", severity)),
        ),
      ),
    ),
    list(
      "action-menu",
      brief.actionMenu.flatMap(({ verb, guidance }) => element("action", guidance, attribute("verb", verb))),
    ),
  ).join("\n");
}

/**
 * With a position of 2 and 3 the text says "resolving 2 of 3"; null leaves that part out.
 */
export const buildResolutionDirective = (
  { taskId, title }: EscalationBrief,
  position: ResolutionPosition | null,
): string =>
  `<dag_resolution_directive>
A DAG task you are orchestrating needs your decision: "${taskId}" (${title}) is stalled in human_review${position ? ` (resolving ${position.current} of ${position.total})` : ""}. Its full context is in the escalation brief above.

Resolve THIS task now, with the user, in chat — in a SINGLE turn:
1. Ask the user with ONE AskUserQuestion call that presents every choice (retry / edit / split / add prerequisite / skip) as its options — always ask first, never auto-resolve. For edit/split, draft the new description/subtasks yourself and put your proposed wording IN the options, so the user's one answer confirms both the action and the exact wording.
2. The instant the user answers, call ResolveDAGTask({ taskId: "${taskId}", action, ... }) in the SAME turn — the answer IS the confirmation and the tool call IS how the change is applied. Exactly one task.
Never reply "confirm and I'll apply it" and never ask a second time — that strands the task in human_review and wedges the DAG. Do not touch any other task; Vantre hands you the next one after this resolution applies.
</dag_resolution_directive>`;
