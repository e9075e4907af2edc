import type { ProviderMessage } from "../../../../contract";

/** Asks for a diagram that can be drawn, in the place of one that can't. */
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
