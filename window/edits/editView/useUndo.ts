/*
 * Tracks whether an undo is running; a failure is logged instead of passed on, so `undo` resolves
 * either way and `isUndoing` ends up false.
 */
import { useState } from "react";
import { LogCategory, logger } from "../../logger";

export function useUndo(undoLast: () => unknown): { isUndoing: boolean; undo(): Promise<void> } {
  const [isUndoing, setUndoing] = useState(false);
  return {
    isUndoing,
    undo: async () => {
      setUndoing(true);
      try {
        await undoLast();
      } catch (error) {
        logger.error(LogCategory.RENDERER, "STREAM: Error in handleUndo: {}", String(error));
      } finally {
        setUndoing(false);
      }
    },
  };
}
