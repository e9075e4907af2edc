import { baseToolName } from "../../../../contract";
import { contentAddress } from "../../../bridge";
import { parseJsonObject } from "../parseJsonObject";

export interface ScreenshotImage {
  /** a URL, which may be a data URL */
  source: string;
  mimeType: string;
  fileName: string;
  /** in bytes, as captured; 0 if unknown */
  fileSize: number;
  /** in bytes, as sent to the model; 0 if unknown */
  optimizedSize: number;
}

const SCREENSHOT_TOOLS = ["browserscreenshot", "browserannotatedscreenshot", "capturescreenshot"];

export function parseScreenshotResult(output: string, toolName: string): ScreenshotImage | undefined {
  if (!SCREENSHOT_TOOLS.includes(baseToolName(toolName).toLowerCase())) return undefined;
  const image = parseJsonObject(output);
  if (image?.type !== "image" || typeof image.base64Data !== "string") return undefined;
  const mimeType = String(image.mimeType || "image/jpeg");
  return {
    source: `data:${mimeType};base64,${image.base64Data}`,
    mimeType,
    fileName: String(image.fileName || "screenshot"),
    fileSize: Number(image.fileSize) || 0,
    optimizedSize: Number(image.optimizedSize) || 0,
  };
}

/** The line with which the host refers to a picture that an MCP server returned. */
const KEPT_PICTURE = /^\[Picture: (.*[\\/](picture-[\da-f]{8}\.(\w+)))\]$\n?/gm;

/** Splits the output of an MCP server into its pictures and its text. */
export function readServerPictures(output: string): { pictures: ScreenshotImage[]; text: string } {
  const pictures = Array.from(output.matchAll(KEPT_PICTURE), ([, path, fileName, type]) => ({
    source: contentAddress(`file://${path}`),
    mimeType: `image/${type}`,
    fileName,
    fileSize: 0,
    optimizedSize: 0,
  }));
  return { pictures, text: output.replace(KEPT_PICTURE, "") };
}
