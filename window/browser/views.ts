/*
 * Loads the layers' module through a dynamic import, not up front.
 */
import { lazyView } from "../kit";

export const BrowserLayers = lazyView(async () => (await import("./layers/BrowserLayers")).BrowserLayers);
