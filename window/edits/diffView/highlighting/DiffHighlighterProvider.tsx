import { createContext, type ReactNode, useContext, useEffect, useState } from "react";
import { createHighlighterPool, type HighlighterPool } from "./highlighterPool";

/** The window's only pool. It exists as long as a provider uses it. */
let pool: HighlighterPool | undefined;
let users = 0;

const PoolContext = createContext<HighlighterPool | undefined>(undefined);

/** Undefined outside a provider. Diff views then show their code without colours. */
export const useHighlighterPool = (): HighlighterPool | undefined => useContext(PoolContext);

export function DiffHighlighterProvider({ children }: { children: ReactNode }) {
  const [shared, setShared] = useState<HighlighterPool>();
  useEffect(() => {
    pool ??= createHighlighterPool();
    users++;
    setShared(pool);
    return () => {
      users--;
      if (users > 0) return;
      pool?.end();
      pool = undefined;
    };
  }, []);
  return <PoolContext value={shared}>{children}</PoolContext>;
}
