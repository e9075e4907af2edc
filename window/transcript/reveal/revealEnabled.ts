import { createContext } from "react";

/** Whether text is revealed word by word. It isn't inside a folded block, where nobody sees it. */
export const RevealEnabledContext = createContext(true);
