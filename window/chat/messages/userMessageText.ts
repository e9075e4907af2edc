import type { ChatMessage, UserMessageData } from "../../../contract";
import { withoutInstructions } from "../commands/expandCommand";
import { isUserMessage } from "./messageKinds";

/** The key of the text that the user typed. All other keys in a user message's variants are ids of replies. */
export const ORIGINAL_VARIANT = "original";

/** The text that a reply answers, or the original one, including what was added to it for the model. */
export function getSentText(message: ChatMessage, variantKey?: string): string {
  if (!isUserMessage(message)) return "";
  const { variants } = message.messageData;
  const variant =
    (variantKey !== undefined && variants[variantKey]) ||
    variants[ORIGINAL_VARIANT] ||
    Object.values(variants)[0];
  return variant?.text ?? "";
}

/** Like `getSentText`, but without a slash command's instructions. */
export const getUserMessageText = (message: ChatMessage, variantKey?: string): string =>
  withoutInstructions(getSentText(message, variantKey));

/** A copy of the message data with only one variant, including that variant's images and attachments. */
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
