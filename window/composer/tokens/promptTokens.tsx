import { createContext, type ReactNode, useContext } from "react";
import { useComposer } from "../chatInput/composerContext";
import { type PromptTokens, usePromptTokenTracker } from "./usePromptTokenTracker";

const PromptTokensContext = createContext<PromptTokens | null>(null);

/** Measures the next request once for all components that show its tokens. Only these are redrawn. */
export function PromptTokensProvider({ children }: { children: ReactNode }) {
  const tokens = usePromptTokenTracker(useComposer().chatId);
  return <PromptTokensContext value={tokens}>{children}</PromptTokensContext>;
}

export function usePromptTokens(): PromptTokens {
  const tokens = useContext(PromptTokensContext);
  if (!tokens) throw new Error("usePromptTokens must be inside a PromptTokensProvider");
  return tokens;
}
