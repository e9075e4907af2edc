/*
 * Remembers what came of drawing a diagram and which view the user chose. Each write goes to a map
 * for this window and to the app's storage for later runs, and reads try the map first. The maps
 * use the full text in their keys, while storage uses a short hash of it.
 */
import { appStorage } from "../../core";
import { cleanSvg } from "./cleanSvg";

export type DiagramTheme = "light" | "dark";
export type DiagramView = "diagram" | "code";
export type Drawing = { svg: string; error?: undefined } | { error: string; svg?: undefined };

/** The drawings made since the window opened. They are kept here too, because local storage may be full. */
const drawings = new Map<string, Drawing>();
const views = new Map<string, DiagramView>();

export function diagramHash(text: string): string {
  let hash = 0;
  // `Math.imul` and `| 0` keep the hash within 32 bits, so long texts don't lose digits to
  // rounding.
  for (let position = 0; position < text.length; position++)
    hash = (Math.imul(31, hash) + text.charCodeAt(position)) | 0;
  return `mermaid_${Math.abs(hash).toString(36)}`;
}

const recordOf = (kind: "svg" | "error" | "view", text: string, theme: DiagramTheme) =>
  `mermaid_${kind}_${diagramHash(text)}-${theme}`;

/** What came of drawing this diagram before, perhaps in an earlier run of the program. */
export function recallDrawing(text: string, theme: DiagramTheme): Drawing | undefined {
  const name = `${theme}:${text}`;
  // A stored drawing is copied into the map, so it is read and cleaned once per window.
  const known = drawings.get(name) ?? readDrawing(text, theme);
  if (known) drawings.set(name, known);
  return known;
}

function readDrawing(text: string, theme: DiagramTheme): Drawing | undefined {
  const error = appStorage.getItem(recordOf("error", text, theme));
  if (error && typeof error === "string") return { error };
  const svg = appStorage.getItem(recordOf("svg", text, theme));
  // The svg is cleaned again because storage may hold something other than what `keepDrawing`
  // wrote.
  return svg && typeof svg === "string" ? { svg: cleanSvg(svg) } : undefined;
}

export function keepDrawing(text: string, theme: DiagramTheme, drawing: Drawing): void {
  drawings.set(`${theme}:${text}`, drawing);
  // Exactly one of the two fields is set, so `kind` names both the record and the field.
  const kind = drawing.error === undefined ? "svg" : "error";
  appStorage.setItem(recordOf(kind, text, theme), drawing[kind]);
}

export const recallView = (text: string, theme: DiagramTheme): DiagramView =>
  views.get(text) ?? (appStorage.getItem(recordOf("view", text, theme)) === "code" ? "code" : "diagram");

export function keepView(text: string, theme: DiagramTheme, view: DiagramView): void {
  views.set(text, view);
  appStorage.setItem(recordOf("view", text, theme), view);
}
