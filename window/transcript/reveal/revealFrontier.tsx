/*
 * Makes the parts of a reply wait for each other. A part claims its index while its text is still
 * appearing and releases it afterwards; a gate shows its children only while no lower index is
 * claimed. Each provider holds one store, which its descendants reach through the context. Outside
 * a provider nothing is ever claimed, so the gates stay open.
 */
import { createContext, type ReactNode, useContext, useRef, useState, useSyncExternalStore } from "react";

/** Tracks which parts of a reply still appear word by word. The parts after the first of them wait. */
export interface RevealFrontier {
  claim(index: number): void;
  release(index: number): void;
  subscribe(listener: () => void): () => void;
  /** the index of the first part that is still being revealed */
  getFrontier(): number | undefined;
}

function createRevealFrontier(onDrainingChange: (isDraining: boolean) => void): RevealFrontier {
  const claimed = new Set<number>();
  const listeners = new Set<() => void>();
  let frontier: number | undefined;
  // The new minimum is stored before the listeners run, because they read it through
  // `getFrontier`. With 2 and 5 claimed the frontier is 2, and releasing 2 moves it to 5.
  // Listeners are copied first, so one that unsubscribes during the loop doesn't disturb it.
  const tell = () => {
    frontier = claimed.size > 0 ? Math.min(...claimed) : undefined;
    for (const listener of [...listeners]) listener();
  };
  return {
    claim: (index) => {
      // A repeated claim stops here. Otherwise a second claim of the only index would report the
      // start of draining again.
      if (claimed.has(index)) return;
      claimed.add(index);
      tell();
      if (claimed.size === 1) onDrainingChange(true);
    },
    release: (index) => {
      if (!claimed.delete(index)) return;
      tell();
      if (claimed.size === 0) onDrainingChange(false);
    },
    subscribe: (listener) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    getFrontier: () => frontier,
  };
}

const OPEN: RevealFrontier = {
  claim: () => {},
  release: () => {},
  subscribe: () => () => {},
  getFrontier: () => undefined,
};

const RevealFrontierContext = createContext(OPEN);

interface RevealFrontierProviderProps {
  children: ReactNode;
  onDrainingChange?(isDraining: boolean): void;
}

export function RevealFrontierProvider({ children, onDrainingChange }: RevealFrontierProviderProps) {
  const latest = useRef(onDrainingChange);
  latest.current = onDrainingChange;
  // The store is made once and reads the callback through the ref, so a new callback takes effect
  // without losing claims.
  const [frontier] = useState(() => createRevealFrontier((isDraining) => latest.current?.(isDraining)));
  return <RevealFrontierContext value={frontier}>{children}</RevealFrontierContext>;
}

export const useRevealFrontier = (): RevealFrontier => useContext(RevealFrontierContext);

/** Shows its children once all text before them has been revealed. */
export function RevealGate({ index, children }: { index: number; children: ReactNode }) {
  const { subscribe, getFrontier } = useRevealFrontier();
  // With frontier 2, the gates 0 to 2 are open and 3 is closed. Without a frontier the index is
  // compared with itself, which opens the gate.
  const isOpen = useSyncExternalStore(subscribe, () => index <= (getFrontier() ?? index));
  return isOpen ? children : null;
}
