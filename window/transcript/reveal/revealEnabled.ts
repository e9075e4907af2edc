import { createContext } from "react";

/** Whether text is revealed word by word. Inside a folded block it isn't, since nobody sees it. */
export const RevealEnabledContext = createContext(true);
