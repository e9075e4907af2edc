import { openFolderDialog, pathSep } from "../../files";

/** The drawing as a standalone SVG file, with its size in px. */
function toSvgFile(svg: string): { text: string; width: number; height: number } {
  const element = new DOMParser().parseFromString(svg, "text/html").querySelector("svg");
  const [, , width = 800, height = 600] = (element?.getAttribute("viewBox") ?? "")
    .split(/[\s,]+/)
    .map(Number);
  element?.setAttribute("width", `${width}`);
  element?.setAttribute("height", `${height}`);
  return { text: element ? new XMLSerializer().serializeToString(element) : svg, width, height };
}

/** Copies the drawing as an image, at twice its size so that it stays sharp. */
export async function copyDiagramImage(svg: string): Promise<void> {
  const { text, width, height } = toSvgFile(svg);
  const image = new Image(width * 2, height * 2);
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(text)}`;
  await image.decode();
  const canvas = Object.assign(document.createElement("canvas"), { width: width * 2, height: height * 2 });
  const context = canvas.getContext("2d");
  if (!context) throw new Error("There is no canvas to draw on");
  // A drawing for a dark page would be unreadable on white.
  context.fillStyle = getComputedStyle(document.body).backgroundColor;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
  if (!png) throw new Error("The drawing couldn't be made into an image");
  await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
}

type SavePicker = (options: {
  suggestedName: string;
  types: { description: string; accept: Record<string, string[]> }[];
}) => Promise<FileSystemFileHandle>;

/** Saves the drawing where the user chooses. Returns true only if the file was certainly saved. */
export async function saveDiagram(svg: string): Promise<boolean> {
  const { text } = toSvgFile(svg);
  const name = `mermaid-diagram-${Date.now()}.svg`;
  const { showSaveFilePicker } = window as { showSaveFilePicker?: SavePicker };
  if (showSaveFilePicker) {
    const types = [{ description: "SVG Image", accept: { "image/svg+xml": [".svg"] } }];
    const file = await showSaveFilePicker.call(window, { suggestedName: name, types });
    const writer = await file.createWritable();
    await writer.write(text);
    await writer.close();
    return true;
  }
  if (window.hostAPI) {
    const folder = await openFolderDialog();
    if (!folder) return false;
    return window.hostAPI.writeFileContent(
      `${folder}${folder.endsWith(pathSep) ? "" : pathSep}${name}`,
      text,
    );
  }
  const url = URL.createObjectURL(new Blob([text], { type: "image/svg+xml" }));
  Object.assign(document.createElement("a"), { href: url, download: name }).click();
  URL.revokeObjectURL(url);
  return false;
}
