import { baseToolName } from "../../../../contract";
import { parseJsonObject } from "../parseJsonObject";

export interface ScreenshotImage {
  base64Data: string;
  mimeType: string;
  fileName: string;
  /** bytes as captured, and as the model got them; 0 when that isn't known */
  fileSize: number;
  optimizedSize: number;
}

const SCREENSHOT_TOOLS = ["browserscreenshot", "browserannotatedscreenshot", "capturescreenshot"];

export function parseScreenshotResult(output: string, toolName: string): ScreenshotImage | undefined {
  if (!SCREENSHOT_TOOLS.includes(baseToolName(toolName).toLowerCase())) return undefined;
  const image = parseJsonObject(output);
  if (image?.type !== "image" || typeof image.base64Data !== "string") return undefined;
  return {
    base64Data: image.base64Data,
    mimeType: String(image.mimeType || "image/jpeg"),
    fileName: String(image.fileName || "screenshot"),
    fileSize: Number(image.fileSize) || 0,
    optimizedSize: Number(image.optimizedSize) || 0,
  };
}
