/*
 * Runs layoutTaskGraph off the window's thread, answering each shape with its layout.
 */
import { type GraphShape, layoutTaskGraph } from "./layoutTaskGraph";

self.onmessage = ({ data }: MessageEvent<GraphShape>) => self.postMessage(layoutTaskGraph(data));
