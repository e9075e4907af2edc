import { useState } from "react";
import { LogCategory, logger } from "../../logger";
import type { SaveManager } from "./types";

/** Undoes one action at a time. */
export function useUndo(manager: SaveManager): { isUndoing: boolean; undo(): Promise<void> } {
  const [isUndoing, setUndoing] = useState(false);
  return {
    isUndoing,
    undo: async () => {
      setUndoing(true);
      try {
        await manager.undoLastAction();
      } catch (error) {
        logger.error(LogCategory.RENDERER, "STREAM: Error in handleUndo: {}", String(error));
      } finally {
        setUndoing(false);
      }
    },
  };
}
