/** How one vendor or kind of server differs from its protocol's common form. */
export interface Vendor {
  /** the field of chat completions that its reasoning comes in, and the only one that it takes back */
  reasoningField?: "reasoning_content" | "reasoning";
  /** refuses an earlier answer without reasoning, or one with it */
  returnedReasoning?: "demanded" | "refused";
  /** signs its reasoning in `reasoning_details`, and wants that back throughout a turn */
  signsReasoning?: boolean;
  refusesUserAfterTool?: boolean;
  /** counts reasoning tokens in the total alone */
  countsReasoningApart?: boolean;
  /** over the Responses interface: sends reasoning in full, and gives an item a new id in every event */
  hasLooseResponses?: boolean;
  /** makes one grammar of all offered tools, and refuses the request if it can't */
  makesGrammar?: boolean;
  /** reads no more tokens of a prompt, and says so only by its count */
  silentWindow?: number;
}

export const VENDORS = {
  "api.deepseek.com": { returnedReasoning: "demanded" },
  "api.cerebras.ai": { reasoningField: "reasoning" },
  "openrouter.ai": { reasoningField: "reasoning", signsReasoning: true },
  "api.mistral.ai": { returnedReasoning: "refused", refusesUserAfterTool: true },
  "api.x.ai": { countsReasoningApart: true },
  ollama: { reasoningField: "reasoning", silentWindow: 4096 },
  "lm-studio": { hasLooseResponses: true },
  "llama-server": { makesGrammar: true },
  vllm: { reasoningField: "reasoning", refusesUserAfterTool: true },
} satisfies Record<string, Vendor>;

export const vendorAt = (host: string): Vendor => (VENDORS as Record<string, Vendor | undefined>)[host] ?? {};
