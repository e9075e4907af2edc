import { decodeHtml } from "../decodeHtml";

/** Members that don't need the host. */
export function localMembers() {
  let zoomLevel = 0;
  const zoom = (level: number): void => {
    zoomLevel = level;
    // As in browsers, each level changes the size by a factor of 1.2.
    document.documentElement.style.setProperty("zoom", level === 0 ? "" : String(1.2 ** level));
  };
  return {
    /** A page can't find out the path of a dropped file, so the file's contents are sent instead. */
    getPathForFile: (_file: File): string => "",
    platform: platformOf(navigator.userAgent),
    pathSep: platformOf(navigator.userAgent) === "win32" ? "\\" : "/",
    getOsVersion: (): string => navigator.userAgent.match(/\(([^)]*)\)/)?.[1] ?? "",
    decodeHtml,
    clipboard: {
      readText: (): Promise<string> => navigator.clipboard.readText(),
      writeText: (text: string): Promise<void> => navigator.clipboard.writeText(text),
    },
    zoomIn: () => zoom(zoomLevel + 0.5),
    zoomOut: () => zoom(zoomLevel - 0.5),
    resetZoom: () => zoom(0),
  };
}

function platformOf(userAgent: string): "linux" | "darwin" | "win32" {
  if (userAgent.includes("Windows")) return "win32";
  return userAgent.includes("Mac OS") ? "darwin" : "linux";
}
