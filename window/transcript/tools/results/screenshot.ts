import { baseToolName } from "../../../../contract";
import { contentAddress } from "../../../bridge";
import { parseJsonObject } from "../parseJsonObject";

export interface ScreenshotImage {
  /** an address, which can hold the picture itself */
  source: string;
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
  const mimeType = String(image.mimeType || "image/jpeg");
  return {
    source: `data:${mimeType};base64,${image.base64Data}`,
    mimeType,
    fileName: String(image.fileName || "screenshot"),
    fileSize: Number(image.fileSize) || 0,
    optimizedSize: Number(image.optimizedSize) || 0,
  };
}

/** How the host tells of a picture that an MCP server answered. */
const KEPT_PICTURE = /^\[Picture: (.*[\\/](picture-[\da-f]{8}\.(\w+)))\]$\n?/gm;

/** The pictures in a server's answer, and the text beside them. */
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
