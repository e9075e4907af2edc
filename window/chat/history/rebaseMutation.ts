/*
 * Moves a mutation onto the state that earlier commits left, by rewriting the before values it
 * expects and leaving its after values alone. Predecessors are applied in commit order, each to
 * the result of the last, and the input mutation is never changed.
 */
import type { ConversationMutation, FieldChange } from "./mutation";
import { historyValuesEqual, presencesEqual } from "./values";

const fieldOf = (
  mutation: ConversationMutation,
  messageId: string,
  path: string[],
): FieldChange | undefined =>
  mutation.updates
    .find((update) => update.messageId === messageId)
    ?.fields.find((field) => historyValuesEqual(field.path, path));

/**
 * Adjusts a change to the changes committed before it. If two changes began from the same value, the later one then
 * replaces the earlier one's value instead of failing.
 */
export function rebaseMutation(
  mutation: ConversationMutation,
  committed: readonly ConversationMutation[],
): ConversationMutation {
  let rebased = mutation;
  for (const predecessor of committed)
    rebased = {
      ...rebased,
      updates: rebased.updates.map(({ messageId, fields }) => ({
        messageId,
        fields: fields.map((field) => {
          // With A→B committed, an own change A→C becomes B→C. If a second predecessor also began
          // at A, as A→D, the field's before is already B and no longer matches, so the original
          // before, A, is compared too and gives D→C.
          const earlier = fieldOf(predecessor, messageId, field.path);
          const own = fieldOf(mutation, messageId, field.path);
          const builtOnSame =
            earlier &&
            (presencesEqual(earlier.before, field.before) ||
              (own && presencesEqual(earlier.before, own.before)));
          return builtOnSame ? { ...field, before: earlier.after } : field;
        }),
      })),
      ...(rebased.activePath &&
        predecessor.activePath &&
        historyValuesEqual(predecessor.activePath.before, rebased.activePath.before) && {
          activePath: { ...rebased.activePath, before: predecessor.activePath.after },
        }),
    };
  return rebased;
}
