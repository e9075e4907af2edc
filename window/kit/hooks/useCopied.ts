import { useCallback, useEffect, useRef, useState } from "react";

/** How long a copy button shows its check mark. */
const COPIED_MS = 1000;

/** Whether something was copied a moment ago. Call `setCopied` with the result of each attempt to copy. */
export function useCopied(): [isCopied: boolean, setCopied: (isCopied: boolean) => void] {
  const [isCopied, setState] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const setCopied = useCallback((next: boolean) => {
    clearTimeout(timer.current);
    setState(next);
    if (next) timer.current = setTimeout(() => setState(false), COPIED_MS);
  }, []);
  return [isCopied, setCopied];
}
