import type { ModelPreset, ModelProvider } from "../../contract";
import { getCondensedDisplayName } from "../catalogue";
import { useChatStore } from "../chat";
import { useGlobalStore } from "../core";

/** How messages name the model that wrote them: "Provider · Model". */
function modelLabelForPreset(
  preset: ModelPreset | null | undefined,
  providers: readonly ModelProvider[],
): string | undefined {
  if (!preset) return undefined;
  const parts = [preset.provider?.trim(), getCondensedDisplayName(preset, providers)];
  return parts.filter(Boolean).join(" · ") || undefined;
}

/** Of the model that the chat has chosen. */
export const modelLabelForSession = (chatId: string): string | undefined =>
  modelLabelForPreset(
    useChatStore.getState().getChatStateBySession(chatId)?.mainModelPreset,
    useGlobalStore.getState().providers,
  );
