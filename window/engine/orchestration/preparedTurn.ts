import type { PermissionMode } from "../../../contract";
import type { PreparingTurn } from "./stops";
import type { TurnInput } from "./turnInput";
import type { UserTurnRequest } from "./types";

/** A turn that is ready to begin. Its message is already in the chat. */
export interface PreparedTurn {
  request: UserTurnRequest;
  chatId: string;
  projectPath: string;
  turnToken: string;
  input: TurnInput;
  userMessageId: string;
  modelText: string;
  permissionMode: PermissionMode | undefined;
  fileEditingAllowed: boolean;
  preparing: PreparingTurn;
  /** call this just before the run begins, since a stop then reaches the turn through the run */
  endPreparation(): void;
  /** ends a turn that was stopped before it began, and returns an id in place of the run's */
  endStopped(replyId?: string): Promise<string>;
}
