import type { PermissionInfo, PermissionResponse, ResumedPermission, ToolPayload } from "../../../contract";
import type { Caller } from "../../channels";
import type { Project } from "../../storage/knownProjects";
import type { Windows } from "../../windows/windows";
import type { Actor } from "../actor";
import type { AgentHooks } from "../agentHooks";
import type { Emit } from "../loop/events";
import { runCalls, withPresentText } from "../loop/runCalls";
import type { CallRecords } from "../runs/callRecords";
import type { ToolTable } from "../tools/toolTable";
import type { ChatModes } from "./chatModes";
import type { Consent } from "./consent";
import { denial } from "./consent";
import { ruleFor } from "./modeRules";
import type { PermissionRequests } from "./permissionRequests";
import { PAGE_GONE } from "./permissionRequests";
import { wantsMore } from "./wantsMore";

export interface ResumeServices {
  windows: Windows;
  requests: PermissionRequests;
  consent: Consent;
  hooks: AgentHooks;
  tools: ToolTable;
  modes: ChatModes;
  callRecords: CallRecords;
  pathsOf(project: Project, chatId: string): Actor["paths"];
}

/**
 * A tool call can wait for the user's consent. If Vantre's window is reloaded or the program restarted meanwhile, the
 * model's reply is broken off, but the question stays. This carries out the user's later answer, and runs the call if
 * it's allowed.
 *
 * The window then lets the model go on with the call's result.
 */
export interface ResumePermission {
  resume(
    page: Caller,
    project: Project,
    chatId: string,
    answer: PermissionResponse,
  ): Promise<ResumedPermission>;
  abortChat(chatId: string): void;
}

/** The user has approved the call. So it runs, unless it now needs more than what the user was asked about. */
const allowing = (asked: PermissionInfo): Consent => ({
  async decide(info, _call, actor) {
    const rule = ruleFor(actor.mode(), info);
    return rule === "refused" || (rule === "ask" && wantsMore(info, asked))
      ? { kind: "denied", reason: "This call needs a further consent of the user. Make it again." }
      : { kind: "run", isApproved: true };
  },
  keepGrants: async () => {},
});

export function createResumePermission(services: ResumeServices): ResumePermission {
  const { windows, requests, consent, hooks, tools, modes, pathsOf, callRecords } = services;
  const running = new Set<{ chatId: string; pageId: string; abort: AbortController }>();
  const abort = (fits: (call: { chatId: string; pageId: string }) => boolean, reason: string) => {
    for (const call of running) if (fits(call)) call.abort.abort(reason);
  };
  windows.onPageGone(({ pageId }) => abort((call) => call.pageId === pageId, PAGE_GONE));

  return {
    async resume(page, project, chatId, answer) {
      const request = requests.takeStored(chatId, answer.requestId);
      if (!request) return { success: false, error: "This request was answered already." };
      const { toolCall, permissionInfo: info, fileState } = request;
      const resumed = { success: true, approved: answer.approved, pendingPermission: { toolCall } };
      const record = callRecords.recorder(project, chatId);
      const endWith = (result: ToolPayload): ResumedPermission => {
        const { error, raw, ending, printed, told } = result;
        const toolResult =
          error === undefined
            ? { success: true, output: raw, told }
            : { success: false, error: String(error), ending, printed, told };
        return { ...resumed, toolResult };
      };
      const settle = (result: ToolPayload): ResumedPermission => {
        record({ toolResult: { toolCallId: toolCall?.id, ...result } });
        return endWith(result);
      };
      if (!answer.approved)
        return toolCall ? settle({ error: denial(answer).reason, ending: "denied" }) : resumed;
      await consent.keepGrants(info, answer, project, chatId);
      if (info.type === "question" || !toolCall) return resumed;

      await modes.begin(project, chatId);
      const actor: Actor = {
        chatId,
        project,
        page,
        paths: pathsOf(project, chatId),
        mode: () => modes.of(chatId),
      };
      // The window has already written the part of the change that the user chose.
      if (answer.customResult !== undefined) {
        const path = info.type === "file_editing" ? info.filepath : undefined;
        return settle({ raw: await withPresentText(answer.customResult, path, actor) });
      }
      // What the chat has read is forgotten when the program ends. `Write` replaces only a text that the chat knows.
      if (info.type === "file_editing" && fileState) await actor.paths.noteRead(info.filepath, fileState);
      const call = { chatId, pageId: page.pageId, abort: new AbortController() };
      let result: ToolPayload = {};
      running.add(call);
      try {
        const usable = await tools.offer({ ...actor, preset: {}, signal: call.abort.signal });
        const offered = new Map(usable.map((tool) => [tool.name, tool]));
        const emit: Emit = (event) => {
          record(event);
          result = event.toolResult ?? result;
        };
        await runCalls(
          [{ id: toolCall.id, name: toolCall.name, input: toolCall.args }],
          { tools: offered, actor, consent: allowing(info), hooks, emit },
          call.abort.signal,
        );
      } finally {
        running.delete(call);
      }
      return endWith(result);
    },
    abortChat: (chatId) => abort((call) => call.chatId === chatId, "The chat was stopped."),
  };
}
