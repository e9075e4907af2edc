/*
 * Imports the browser dynamically, so that its code can load separately.
 */
import { lazyView } from "../kit";

export const DbBrowser = lazyView(async () => (await import("./DbBrowser")).DbBrowser);
