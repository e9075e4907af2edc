import { createContext } from "react";

/** No inside a folded block: text that nobody sees isn't revealed word by word. */
export const RevealEnabledContext = createContext(true);
