/*
 * Draws diagrams off the main thread: each request carries an id, a text and a theme, and its
 * answer brings back the same id with either the SVG or an error message.
 */
import mermaid from "mermaid";
import type { DiagramTheme, Drawing } from "./diagramRecords";

export interface DrawingRequest {
  id: number;
  text: string;
  theme: DiagramTheme;
}

export interface DrawingAnswer {
  id: number;
  drawing: Drawing;
}

mermaid.initialize({
  startOnLoad: false,
  // Diagrams are written by models, so callbacks are off and links may only lead to web pages.
  securityLevel: "strict",
  fontFamily: "ui-monospace, monospace",
});

self.onmessage = async ({ data: { id, text, theme } }: MessageEvent<DrawingRequest>) => {
  const answer: DrawingAnswer = { id, drawing: await draw(text, theme) };
  self.postMessage(answer);
};

/**
 * Turns a failed render into a drawing with an `error`, so that a faulty text is answered too and
 * the sender needn't wait for its timeout.
 */
async function draw(text: string, theme: DiagramTheme): Promise<Drawing> {
  try {
    const { svg } = await mermaid.render(`mermaid-${theme}`, text, {
      config: { theme: theme === "light" ? "default" : "dark" },
    });
    return { svg };
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) };
  }
}
