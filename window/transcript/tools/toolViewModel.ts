import {
  isBashTool,
  isQuestionTool,
  isRecord,
  type PermissionInfo,
  type PermissionRequest,
  parseJson,
  parseMcpToolName,
  type QuestionAnswer,
  type ToolEventContent,
  type ToolPayload,
} from "../../../contract";
import { countOutputLines } from "./results/outputText";

type ToolCallState =
  /** not begun: the model is still writing its answer, or an earlier call of the answer comes first */
  | "queued"
  | "pending_permission"
  | "executing"
  | "done"
  | "error"
  /** the permission was given elsewhere, or never */
  | "permission_abandoned";

export type ToolPermissionHandler = (
  approved: boolean,
  saveToChat: boolean,
  denialReason?: string,
  commandScope?: number[],
  userAnswer?: string,
  userAnswers?: QuestionAnswer[],
  customResult?: string,
) => void;

export interface ToolViewModel {
  id: string;
  toolName: string;
  /** the arguments as text */
  input: string;
  parameters: unknown;
  /** the name of what the call is about, if the arguments only give an id */
  subject?: string;
  state: ToolCallState;
  output?: string;
  error?: string;
  outputLineCount?: number;
  /** the file that contains the whole of a long output */
  outputFile?: string;
  outputFileLineCount?: number;
  /** what a running command has printed so far */
  liveOutput?: string;
  /** set if the call was ended from outside instead of failing by itself */
  ending?: ToolPayload["ending"];
  printed?: string;
  permissionRequired: boolean;
  permissionInfo?: PermissionInfo;
  onPermissionResponse?: ToolPermissionHandler;
  serverName?: string;
  permissionRequestId?: string;
}

export const isQuestionCall = ({ permissionInfo, toolName }: ToolViewModel): boolean =>
  permissionInfo?.type === "question" || isQuestionTool(toolName);

type EventType = ToolEventContent["eventType"];

interface PermissionFlags {
  permissionRequestActive?: boolean;
  permissionResponded?: boolean;
}

const firstPresent = (...values: unknown[]): unknown =>
  values.find((value) => value !== undefined && value !== null);

function toText(value: unknown, indent?: number): string {
  if (typeof value === "string") return value;
  return typeof value === "object" ? JSON.stringify(value, null, indent) : String(value);
}

function readArguments({ args, input, parameters }: ToolPayload): unknown {
  const given = firstPresent(args, input, parameters) ?? {};
  if (typeof given !== "string") return given;
  const parsed = parseJson(given);
  return typeof parsed === "object" && parsed !== null ? parsed : given;
}

function readName(payload: ToolPayload): Pick<ToolViewModel, "toolName" | "serverName"> {
  const name = String(payload.name ?? payload.toolName ?? "unknown");
  const { isMcp, serverName, toolName } = parseMcpToolName(name);
  if (isMcp) return { toolName: payload.displayName || toolName, serverName };
  return { toolName: name, ...(name === "tool_search" && { serverName: "MCP" }) };
}

function readState(
  payload: ToolPayload,
  eventType: EventType,
  error: unknown,
  { permissionRequestActive, permissionResponded }: PermissionFlags,
): ToolCallState {
  if (payload.permissionRequired === true && eventType === "call") {
    if (permissionRequestActive) return "pending_permission";
    if (permissionResponded) return "executing";
    return permissionRequestActive === false ? "permission_abandoned" : "pending_permission";
  }
  if (error !== undefined && error !== "") return "error";
  const hasOutput =
    payload.output !== undefined || (isRecord(payload.result) && payload.result.output !== undefined);
  if (hasOutput || eventType === "result") return "done";
  return eventType === "start" ? "queued" : "executing";
}

function readOutput(payload: ToolPayload, isShell: boolean) {
  const result = isRecord(payload.result) ? payload.result : {};
  const value = firstPresent(result.output, payload.output, result.raw, payload.raw);
  if (value === undefined) return {};
  const fields = isRecord(value) ? value : {};
  // Of a long text, the chat keeps the beginning and the place of the whole.
  const output =
    isShell && isRecord(value)
      ? [fields.stdout, fields.stderr].filter(Boolean).join("\n")
      : toText((fields.outputFile && fields.content) ?? value, 2);
  return {
    output,
    outputLineCount: countOutputLines(output) || undefined,
    outputFile: fields.outputFile as string | undefined,
    outputFileLineCount: fields.outputLineCount as number | undefined,
  };
}

export function toToolViewModel(
  payload: ToolPayload,
  eventType: EventType,
  id: string,
  handler?: ToolPermissionHandler,
  flags: PermissionFlags = {},
): ToolViewModel {
  const parameters = readArguments(payload);
  const name = readName(payload);
  const input = toText(parameters);
  const result = isRecord(payload.result) ? payload.result : {};
  const error = firstPresent(payload.error, result.error, payload.validationError);
  const isShell = isBashTool(payload.name ?? payload.toolName);
  const state = readState(payload, eventType, error, flags);
  return {
    id,
    ...name,
    input: input === "{}" || input === "null" ? name.toolName : input,
    parameters,
    subject: payload.meta?.subject,
    state,
    ...readOutput(payload, isShell),
    error: error === undefined || error === "" ? undefined : toText(error),
    liveOutput: isShell && state === "executing" ? payload.liveOutput : undefined,
    ending: payload.ending,
    printed: payload.printed,
    permissionRequired: payload.permissionRequired === true,
    permissionInfo: payload.permissionInfo,
    onPermissionResponse: handler,
  };
}

/** The permission requests of a message's calls, and the function to answer them. */
export interface PermissionContext {
  /** the open requests, by the id of their call */
  permissionRequests: ReadonlyMap<string, PermissionRequest>;
  respondedPermissions: ReadonlySet<string>;
  createToolPermissionHandler(key: string): ToolPermissionHandler;
}

/** Whether the user can answer the call's permission request now. */
export function awaitsPermission(
  payload: ToolPayload,
  eventType: EventType,
  key: string,
  { permissionRequests, respondedPermissions }: PermissionContext,
): boolean {
  const request = permissionRequests.get(key);
  return (
    request !== undefined &&
    eventType === "call" &&
    !respondedPermissions.has(key) &&
    (payload.permissionRequired === true || request.permissionInfo?.type === "question")
  );
}

/** Adds the permission request to the call. The request is newer than the data stored with the call. */
export function toToolViewModelWithPermission(
  payload: ToolPayload,
  eventType: EventType,
  key: string,
  context: PermissionContext,
): ToolViewModel {
  const request = context.permissionRequests.get(key);
  const isQuestion = request?.permissionInfo?.type === "question";
  const model = toToolViewModel(
    isQuestion ? { ...payload, permissionRequired: true } : payload,
    eventType,
    key,
    awaitsPermission(payload, eventType, key, context) ? context.createToolPermissionHandler(key) : undefined,
    {
      permissionRequestActive: request !== undefined,
      permissionResponded: context.respondedPermissions.has(key),
    },
  );
  return request
    ? {
        ...model,
        permissionInfo: request.permissionInfo ?? model.permissionInfo,
        permissionRequestId: request.requestId,
      }
    : model;
}
