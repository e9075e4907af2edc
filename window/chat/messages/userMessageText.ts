import type { ChatMessage, UserMessageData } from "../../../contract";
import { withoutInstructions } from "../commands/expandCommand";
import { isUserMessage } from "./messageKinds";

/** The key of the typed text among a user message's variants; every other key is a reply's id. */
export const ORIGINAL_VARIANT = "original";

/** The text that a reply was made from, or the typed one, with all that was added to it for the model. */
export function getSentText(message: ChatMessage, variantKey?: string): string {
  if (!isUserMessage(message)) return "";
  const { variants } = message.messageData;
  const variant =
    (variantKey !== undefined && variants[variantKey]) ||
    variants[ORIGINAL_VARIANT] ||
    Object.values(variants)[0];
  return variant?.text ?? "";
}

/** As `getSentText`, but of a slash command only what was typed. */
export const getUserMessageText = (message: ChatMessage, variantKey?: string): string =>
  withoutInstructions(getSentText(message, variantKey));

/** The message reduced to one variant, with that variant's images and attachments. */
export function resolveUserMessageVariant(data: UserMessageData, variantKey?: string): UserMessageData {
  const variants = data.variants ?? {};
  const variant =
    (variantKey !== undefined && variants[variantKey]) ||
    Object.values(variants).find(({ isDefault }) => isDefault) ||
    variants[ORIGINAL_VARIANT] ||
    Object.values(variants)[0];
  if (!variant) return data;
  return {
    ...data,
    variants: { [ORIGINAL_VARIANT]: variant },
    images: variant.images ?? data.images,
    fileAttachments: variant.fileAttachments ?? data.fileAttachments,
  };
}
