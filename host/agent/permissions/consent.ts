import {
  CALL_AFTER_DENIAL,
  CALL_UNANSWERED,
  type PermissionInfo,
  type PermissionResponse,
} from "../../../contract";
import type { Chats } from "../../chats/chats";
import type { Project } from "../../storage/knownProjects";
import { type Actor, ownerChat } from "../actor";
import { grantsOf, isGranted } from "./grants";
import type { McpRules } from "./mcpRules";
import { ruleFor } from "./modeRules";
import { ABORTED_BY_USER, type GivenAnswer, type PermissionRequests } from "./permissionRequests";
import type { ProjectGrants } from "./projectPermissions";

interface AskingCall {
  id: string;
  name: string;
  args: Record<string, unknown>;
  /** whether the user denied an earlier call in the same answer of the model */
  followsDenial?: boolean;
}

export type Decision =
  /** `isApproved` is set if the user was asked about this very call and approved it */
  | { kind: "run"; isApproved?: true }
  | { kind: "denied"; reason: string; endsRun?: boolean; byUser?: true }
  /** the call was a question to the user, and `result` holds the answer */
  | { kind: "answered"; result: string; endsRun?: boolean }
  /** the user allowed only parts of the change, and Vantre's window has already written them */
  | { kind: "settled"; result: string };

/** Decides whether a model's tool call may run, and asks the user if the chat's permission mode requires it. */
export interface Consent {
  decide(
    info: PermissionInfo,
    call: AskingCall,
    actor: Actor,
    signal: AbortSignal,
    onUserAsked: (info: PermissionInfo) => void,
  ): Promise<Decision>;
  /** stores what the user's answer allows beyond this one call */
  keepGrants(
    info: PermissionInfo,
    answer: PermissionResponse,
    project: Project,
    chatId: string,
  ): Promise<void>;
}

export function createConsent(
  requests: PermissionRequests,
  chats: Chats,
  projectGrants: ProjectGrants,
  mcpRules: McpRules,
): Consent {
  async function isAllowedBefore(info: PermissionInfo, actor: Actor): Promise<boolean> {
    if (info.type === "mcp_tool") return mcpRules.isAllowed(info);
    const [project, record] = await Promise.all([
      projectGrants.load(actor.project),
      chats.record(actor.project, ownerChat(actor)),
    ]);
    const granted = { project, commands: record?.allowedCommands ?? [], chat: record?.grants ?? [] };
    return isGranted(info, granted, actor);
  }

  const consent: Consent = {
    async decide(info, { followsDenial, ...call }, actor, signal, onUserAsked) {
      const isAllowed = async () =>
        ruleFor(actor.mode(), info) === "allowed" ||
        (info.type !== "question" && (await isAllowedBefore(info, actor)));
      const isRefused = ruleFor(actor.mode(), info) === "refused";
      // If the chat's mode forbids a call, the call is denied and the model goes on. In a routine (a task that runs at
      // set times), nobody is there to choose another mode, so the whole run ends: `requests.ask` returns an answer
      // that ends it. A path outside the project never ends the run, since it may just be a mistake of the model.
      if (isRefused && (info.type === "directory" || !requests.isLeftAlone(ownerChat(actor))))
        return { kind: "denied", reason: refusalOf(info) };
      if (!isRefused && (await isAllowed())) return runUnlessReadOnly(info, actor);
      if (followsDenial && info.type !== "question") return { kind: "denied", reason: CALL_AFTER_DENIAL };
      const answer = await requests.ask(
        {
          chatId: actor.chatId,
          projectPath: actor.project.folder,
          permissionInfo: info,
          toolCall: call,
          ...(info.type === "file_editing" && { fileState: await actor.paths.stateOf(info.filepath) }),
          ...(actor.agent && {
            subagentChatId: actor.chatId,
            parentSessionId: actor.agent.parentChatId,
            subagentName: actor.agent.name,
          }),
          mode: actor.mode,
          onUserAsked,
          isAllowed,
          keep: (answer) => consent.keepGrants(info, answer, actor.project, ownerChat(actor)),
        },
        signal,
      );
      if (!answer) return runUnlessReadOnly(info, actor);
      if (!answer.approved) return denial(answer);
      if (info.type === "question")
        return answer.userAnswers?.length || answer.userAnswer
          ? { kind: "answered", result: answersText(info, answer), endsRun: answer.endsTurn }
          : { kind: "denied", reason: "The user gave no answer. Go on without it, or ask again." };
      return answer.customResult === undefined
        ? { ...runUnlessReadOnly(info, actor), isApproved: true }
        : { kind: "settled", result: answer.customResult };
    },
    async keepGrants(info, answer, project, chatId) {
      if (info.type === "mcp_tool" && answer.saveToChat) return mcpRules.allow(info);
      for (const { kind, value } of grantsOf(info, answer)) await chats.grant(project, chatId, kind, value);
    },
  };
  return consent;
}

const runUnlessReadOnly = (info: PermissionInfo, actor: Actor): Decision =>
  ruleFor(actor.mode(), info) === "refused" ? { kind: "denied", reason: refusalOf(info) } : { kind: "run" };

export function denial({ denialReason, nobodyWasThere }: GivenAnswer): Extract<Decision, { kind: "denied" }> {
  if (nobodyWasThere)
    return { kind: "denied", reason: "Nobody was there to be asked, so the run ended.", endsRun: true };
  if (denialReason === ABORTED_BY_USER) return { kind: "denied", reason: CALL_UNANSWERED, endsRun: true };
  const reason = denialReason?.trim();
  return {
    kind: "denied",
    byUser: true,
    reason: `The user denied this call${reason ? `: ${reason}` : ". Go on without it, or ask what they want."}`,
  };
}

/**
 * Tells the model why its call was refused. The text names no path: a file in the project can be a link to another
 * place, and the model mustn't learn which place that is.
 */
function refusalOf(info: PermissionInfo): string {
  const canChange = "The user can choose another permission mode.";
  if (info.type === "directory")
    return `That lies outside the project, and this chat may only read inside it. ${canChange}`;
  if (info.type === "browser_script" && info.site)
    return `This chat may only read, so it opens no pages of this project or of this machine's servers, or of sites where the user may be signed in. Once the user has opened one beside the chat, you can look at it. ${canChange}`;
  return `This chat may only read: it changes no files and runs no commands. ${canChange}`;
}

function answersText(
  info: Extract<PermissionInfo, { type: "question" }>,
  { userAnswers, userAnswer, autoAnswered }: GivenAnswer,
): string {
  const question = info.questions?.[0]?.question ?? info.question ?? "";
  const answers = userAnswers?.length
    ? userAnswers.map(({ question, answer }) => ({ question, answer }))
    : [{ question, answer: userAnswer ?? "" }];
  return JSON.stringify({ answers, ...(autoAnswered ? { autoAnswered: true } : {}) });
}
