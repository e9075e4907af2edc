import type { ModelPreset } from "../../../contract";
import { PromptBuilder, startLLMRequest } from "../../context";
import type { DiagramTheme } from "./diagramRecords";
import { drawDiagram } from "./drawDiagram";
import { quoteDiagramLabels } from "./quoteDiagramLabels";

export const MAX_REPAIRS = 3;

export interface FailedDiagram {
  text: string;
  error: string;
}

/**
 * Has a model rewrite a diagram until it can be drawn. Returns the last text, even if that can't be drawn, or
 * nothing if the model or the drawing worker failed.
 */
export async function repairDiagram(
  diagram: FailedDiagram,
  theme: DiagramTheme,
  modelPreset: ModelPreset,
  onAttempt: (attempt: number) => void,
): Promise<string | undefined> {
  let failed = diagram;
  for (let attempt = 1; attempt <= MAX_REPAIRS; attempt++) {
    onAttempt(attempt);
    const answer = await askForRepair(failed, modelPreset);
    if (answer === undefined) return undefined;
    const text = quoteDiagramLabels(extractDiagramFromReply(answer));
    if (!text) continue;
    const drawing = await drawDiagram(text, theme);
    if (!drawing) return undefined;
    if (drawing.svg !== undefined) return text;
    failed = { text, error: drawing.error };
  }
  return failed.text;
}

async function askForRepair(failed: FailedDiagram, modelPreset: ModelPreset): Promise<string | undefined> {
  const messages = PromptBuilder.buildMermaidFixMessages({
    originalCode: failed.text,
    errorText: failed.error,
  });
  let hasFailed = false;
  const stream = await startLLMRequest({ modelPreset, messages, disableTools: true });
  stream.onError(() => {
    hasFailed = true;
  });
  const { text } = await stream.response();
  return hasFailed ? undefined : text;
}

/** The diagram without the code fence that models put around it although they are told not to. */
export function extractDiagramFromReply(reply: string): string {
  const fenced = /```[ \t]*(?:mermaid)?([\s\S]*?)```/i.exec(reply);
  return (fenced?.[1] ?? reply)
    .trim()
    .replace(/^`([^`]*)`$/, "$1")
    .replace(/^\s*mermaid[ \t]*\n/i, "")
    .trim();
}
