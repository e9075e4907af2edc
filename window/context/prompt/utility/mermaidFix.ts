/*
 * Puts a diagram's code and the error from drawing it into a request of two messages. The system
 * message demands bare Mermaid code, and the user message gives the error first, then the code,
 * both unchanged.
 */
import type { ProviderMessage } from "../../../../contract";

/** Builds a request to repair a diagram that can't be drawn. */
export const buildMermaidFixMessages = ({
  originalCode,
  errorText,
}: {
  originalCode: string;
  errorText: string;
}): ProviderMessage[] => [
  {
    role: "system",
    content:
      "You fix Mermaid diagrams. Return only a valid Mermaid diagram definition with no backticks, no markdown fences, no explanations, and no commentary. Output ONLY the corrected Mermaid code.",
  },
  {
    role: "user",
    content: `The following Mermaid code failed to render with this error:\n${errorText}\n\nOriginal Mermaid code:\n${originalCode}`,
  },
];
