import { createContext, useContext } from "react";
import type { FileStatusDisplay, MessageDiffState } from "../../edits";
import { NO_DEFINITIONS } from "../markdown/definitions";
import type { ModelSize } from "../status/modelColors";
import type { PermissionContext } from "../tools/toolViewModel";

/** What the parts of a reply know about it. A change in one context only redraws the parts that use it. */

export interface ReplyDetails {
  chatId: string;
  messageId: string;
  modelType: ModelSize;
  /** the reply is still being written */
  isLive: boolean;
  isLatest: boolean;
  projectPath: string | null;
}

export interface ReplyEdits {
  state: MessageDiffState | undefined;
  fileStatus: FileStatusDisplay;
  /** edits that are shown by a tool call */
  toolClaimedDiffKeys: ReadonlySet<string>;
}

export const ReplyContext = createContext<ReplyDetails | null>(null);
export const ReplyEditsContext = createContext<ReplyEdits | null>(null);
/** the link targets and notes that apply to all texts of the reply */
export const ReplyDefinitionsContext = createContext(NO_DEFINITIONS);
export const ReplyPermissionsContext = createContext<PermissionContext | null>(null);

function needed<Value>(value: Value | null): Value {
  if (value === null) throw new Error("This is only known within a reply");
  return value;
}

export const useReply = (): ReplyDetails => needed(useContext(ReplyContext));
export const useReplyEdits = (): ReplyEdits => needed(useContext(ReplyEditsContext));
export const useReplyPermissions = (): PermissionContext => needed(useContext(ReplyPermissionsContext));
