import type { ModelProvider } from "../../../contract";
import { ANTHROPIC_PROVIDER } from "./anthropic";
import { CEREBRAS_PROVIDER } from "./cerebras";
import { DEEPSEEK_PROVIDER } from "./deepseek";
import { GOOGLE_PROVIDER } from "./google";
import { LOCAL_PROVIDER } from "./local";
import { OPENAI_PROVIDER } from "./openai";
import { OPENROUTER_PROVIDER } from "./openRouter";
import { VANTRE_PROVIDER } from "./vantre";

/** The built-in providers. If a function picks the first usable provider, this order decides. */
export const PREDEFINED_PROVIDERS: readonly ModelProvider[] = [
  VANTRE_PROVIDER,
  ANTHROPIC_PROVIDER,
  OPENAI_PROVIDER,
  GOOGLE_PROVIDER,
  OPENROUTER_PROVIDER,
  CEREBRAS_PROVIDER,
  DEEPSEEK_PROVIDER,
  LOCAL_PROVIDER,
];
