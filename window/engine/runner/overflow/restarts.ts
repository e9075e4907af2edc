import { getFirstRoundPromptTokens, getUsableInputWindow } from "../../../catalogue";
import { getLiveDispatchPreset } from "../livePreset";
import type { TurnCall } from "../turnCall";
import { writesOfTurn } from "./evictToolResults";

const MOST_RESTARTS = 256;
const MOST_WITHOUT_PROGRESS = 32;

const writeIdsOf = (call: TurnCall): Set<string> =>
  new Set(writesOfTurn(call).flatMap(({ toolCallId }) => toolCallId ?? []));

/**
 * Decides whether a turn that has filled its window again may go through all ways of shortening once more. It may if
 * it has used the room for new work; a turn that writes no more files is only going round in circles.
 */
export class Restarts {
  private total = 0;
  private withoutProgress = 0;
  private written: Set<string>;

  constructor(private readonly call: TurnCall) {
    this.written = writeIdsOf(call);
  }

  take(): boolean {
    const { result } = this.call;
    const firstPrompt = result ? getFirstRoundPromptTokens(result) : 0;
    const usable = getUsableInputWindow(getLiveDispatchPreset(this.call));
    if (firstPrompt === 0 || usable === 0 || firstPrompt > usable) return false;
    const writes = writeIdsOf(this.call);
    const hasProgress = [...writes].some((id) => !this.written.has(id));
    if (this.total >= MOST_RESTARTS || (!hasProgress && this.withoutProgress >= MOST_WITHOUT_PROGRESS))
      return false;
    this.written = writes;
    this.total++;
    this.withoutProgress = hasProgress ? 0 : this.withoutProgress + 1;
    return true;
  }
}
