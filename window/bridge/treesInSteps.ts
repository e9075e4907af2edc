import { readTreeSteps } from "../../contract/treeText";
import { inSteps } from "./inSteps";
import type { Transport } from "./transport";

/** Reads the file trees of large projects in steps, so that the window still responds. */
export const withTreesInSteps = (transport: Transport): Transport => ({
  ...transport,
  invoke: async (channel, ...args) => {
    if (channel !== "read-directory") return transport.invoke(channel, ...args);
    return inSteps(readTreeSteps((await transport.invoke("read-directory-text", ...args)) as Uint8Array));
  },
});
