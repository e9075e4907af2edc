import type { PermissionMode } from "../../../contract";
import type { PreparingTurn } from "./stops";
import type { TurnInput } from "./turnInput";
import type { UserTurnRequest } from "./types";

/** A turn whose message is in the chat and that can begin. */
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
  /** from now on a stop finds the run */
  endPreparation(): void;
  /** ends a turn that was stopped before it began; answers the id for the caller */
  endStopped(replyId?: string): Promise<string>;
}
