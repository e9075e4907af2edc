/*
 * Connects the host's token counting with the token count store. One effect asks the host to start
 * or stop whenever the project or mode changes, and the other listens for updates, completion and
 * errors as long as the component is mounted. The request's own result isn't used, as the counts
 * arrive through the listeners.
 */
import { useEffect } from "react";
import { LogCategory, logger } from "../../core";
import { useFileBrowserStore, useTokenCountStore } from "../../files";

/** Counting starts after this delay, so that a user who only tries out the modes doesn't start it. */
const START_DELAY_MS = 250;

/** Has the host count the project's tokens while manual mode is on. */
export function useTokenCounting(projectPath: string | null, isManual: boolean): void {
  useEffect(() => {
    if (!projectPath) return;
    const { hostAPI } = window;
    const timer = setTimeout(() => {
      const request = isManual ? hostAPI.loadProjectTokenCounts() : hostAPI.stopTokenCounting();
      request.catch(() => {});
    }, START_DELAY_MS);
    // A change within the delay cancels the request that is still waiting, so quickly switching
    // manual mode on and off sends just the last choice.
    return () => clearTimeout(timer);
  }, [projectPath, isManual]);

  useEffect(() => {
    const { hostAPI } = window;
    const { setIsRefreshing, setProgress, mergeTokenCounts, computeTotalSelectedTokens } =
      useTokenCountStore.getState();
    const end = (progress: number) => {
      setIsRefreshing(false);
      setProgress(progress);
    };
    const onUpdate: Parameters<typeof hostAPI.onTokenCountUpdate>[0] = (
      _event,
      { tokenCounts, progress },
    ) => {
      // An update with a progress of 1 doesn't switch the refreshing state on again. Switching it
      // off is left to the completion or error handler.
      if (progress < 1) setIsRefreshing(true);
      mergeTokenCounts(tokenCounts);
      setProgress(progress);
    };
    const onComplete = () => {
      end(1);
      // Read only now, because the selection and the tree may have changed since the effect ran.
      const { selectedPaths, directoryTree } = useFileBrowserStore.getState();
      computeTotalSelectedTokens(selectedPaths, directoryTree);
    };
    const onError: Parameters<typeof hostAPI.onTokenCountError>[0] = (_event, { error }) => {
      logger.error(LogCategory.TOKEN_COUNTER, "[TokenCountListener] token count error: {}", error);
      end(0);
    };
    hostAPI.onTokenCountUpdate(onUpdate);
    hostAPI.onTokenCountComplete(onComplete);
    hostAPI.onTokenCountError(onError);
    // The listeners are removed by passing the same functions that were registered, so they have
    // to stay named constants.
    return () => {
      hostAPI.removeTokenCountUpdateListener(onUpdate);
      hostAPI.removeTokenCountCompleteListener(onComplete);
      hostAPI.removeTokenCountErrorListener(onError);
    };
  }, []);
}
