/*
 * Checks the path from a list of messages to a state, and from there to the key for dismissing.
 * Short texts are turned into linked messages in which user and assistant take turns, and the real
 * scan reads them. The table covers the stages of a plan and cases in which signals compete, such
 * as new work after an old link.
 */
import { expect, it } from "vitest";
import type { ChatMessage } from "../../../../contract";
import { buildResumeBannerModel } from "./buildResumeBannerModel";
import { deriveResumeState, type ResumeInput } from "./deriveResumeState";

/**
 * The slug holds the issue number 12, which the first case expects back.
 */
const PLAN = "https://me.github.io/app-plans/plans/issue-12-add-search/";
const PR = "https://github.com/me/app/pull/7";

/** Turns of question and answer; an answer that stopped early begins with "…". */
const chatOf = (...texts: string[]): ChatMessage[] =>
  texts.map((text, index) => {
    // Even positions are the user's, so a command has to stand at 0, 2 and so on to be recognized.
    // The ids m0, m1 and so on follow the position.
    const isUser = index % 2 === 0;
    return {
      id: `m${index}`,
      format_ver: "v2",
      parent_id: index ? `m${index - 1}` : null,
      children_id: index < texts.length - 1 ? [`m${index + 1}`] : [],
      isUser,
      timestamp: new Date(index),
      messageData: isUser
        ? { variants: { original: { text } } }
        : {
            responseContent: [{ type: "raw_text", content: text }],
            stopReason: text.startsWith("…") ? "user_stop" : "response_finish",
          },
    } as unknown as ChatMessage;
  });

/**
 * The defaults describe a quiet chat without approval, plan tab or task graph, so each case names
 * just what differs.
 */
const derive = (texts: string[], more: Partial<ResumeInput> = {}) =>
  deriveResumeState({
    isGenerating: false,
    approvedPlan: null,
    messages: chatOf(...texts),
    planTabInfo: null,
    hasActiveDagSession: false,
    ...more,
  });

it.each<[string, string[], Partial<ResumeInput>, object]>([
  [
    "a plan waits for approval",
    ["Plan it", `See ${PLAN}`],
    {},
    { kind: "awaiting_plan_approval", issueNumber: 12 },
  ],
  [
    "an approved plan can be built",
    ["Plan it", `See ${PLAN.slice(0, -1)}.`],
    { approvedPlan: { approval: {} } as never },
    { kind: "ready_to_implement", planUrl: PLAN },
  ],
  ["a page below a plan is none", ["Plan it", `See ${PLAN}picture.png`], {}, { kind: "idle" }],
  [
    "stopped work goes on",
    ["Plan it", PLAN, `/implement ${PLAN}\nwith care`, "…half"],
    {},
    { kind: "implementation_paused", resumeCommand: `/implement ${PLAN}`, implementAttemptId: "m3" },
  ],
  ["finished work without a link offers nothing", ["/implement 12", "Done."], {}, { kind: "idle" }],
  [
    "a pull request can be reviewed",
    ["/implement 12", `Done: ${PR}`],
    {},
    { kind: "ready_to_review", prUrl: PR },
  ],
  ["a reviewed one is done", ["/fix 12", PR, `/review ${PR}`, "Good."], {}, { kind: "done", prUrl: PR }],
  [
    "later work comes before an old link",
    ["/fix 1", PR, "/fix 2", "…"],
    {},
    { kind: "implementation_paused" },
  ],
  ["a running turn offers nothing", ["/fix 1", PR], { isGenerating: true }, { kind: "generating" }],
])("tells where a chat stands: %s", (_name, texts, more, state) => {
  // Compares just the properties that the case names. The paused case after "/fix 2", for example,
  // leaves its ids and command open.
  expect(derive(texts, more)).toMatchObject(state);
});

// A plan has the same key with and without its final slash, while pull requests 7 and 71 have
// different ones. A chat without an offer has no key at all.
it("names each offer, so that dismissing one hides no other", () => {
  const keyOf = (...texts: string[]) => buildResumeBannerModel(derive(texts))?.dismissKey;
  expect(keyOf("Plan", PLAN)).toBe(keyOf("Plan", PLAN.slice(0, -1)));
  expect(keyOf("/fix 1", PR)).not.toBe(keyOf("/fix 1", `${PR}1`));
  expect(keyOf("Hello", "Hi")).toBeUndefined();
});
