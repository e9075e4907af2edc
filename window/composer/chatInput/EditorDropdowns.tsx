import { useEffect, useMemo, useState } from "react";
import type { SlashCommand } from "../../../contract";
import { filterCommands, getPartialCommandAtCursor, isMcpPromptCommand, SURE_MATCH } from "../../chat";
import { useEnableMcpPromptSlashCommands } from "../../core";
import { useSlashCommandList } from "../../extensions";
import { SlashCommandDropdown } from "../dropdowns/SlashCommandDropdown";
import { UnifiedMentionDropdown } from "../dropdowns/UnifiedMentionDropdown";
import { handleMentionSelect } from "../intake/handleMentionSelect";
import { getMentionQuery } from "../mentions/mentionQuery";
import { type MentionItem, useUnifiedMentions } from "../mentions/useUnifiedMentions";
import { useComposer } from "./composerContext";
import { changeComposer, useComposerState } from "./composerStore";
import { usePromptField } from "./promptFields";

/** Suggests commands or mentions for the text before the caret. */
export function EditorDropdowns() {
  const { chatId, editor } = useComposer();
  const text = usePromptField(chatId, "text");
  const caret = useComposerState(chatId, "caretOffset");
  const isFocused = useComposerState(chatId, "isEditorFocused");
  const commands = useSlashCommandList();
  const choice = useChoice(keyOf(text, caret));

  const isOpen = isFocused && !choice.isClosed;
  const partial = isOpen ? getPartialCommandAtCursor(text, caret) : null;
  const isFirstWord = partial !== null && text.slice(0, partial.startIndex).trim() === "";
  const matches = useSlashMatches(partial?.partial, commands, isFirstWord);
  // A slash at the start of the message begins a command. Elsewhere, or with a second slash, it may be a path.
  const isCommand = isFirstWord && !partial.partial.includes("/", 1);
  const isSlashOpen = isCommand ? commands.length > 0 : matches.length > 0;
  const firstIndex = isCommand || matches[0]?.score >= SURE_MATCH ? 0 : -1;
  const mentionQuery = isOpen && !isSlashOpen ? getMentionQuery(text.slice(0, caret)) : null;
  const sections = useUnifiedMentions(mentionQuery);
  const mentionCount = sections.reduce((count, { items }) => count + items.length, 0);

  const picked = useComposerState(chatId, "pickedCommand");
  const isPickGone = picked !== null && !text.startsWith("/");
  useEffect(() => {
    if (isPickGone) changeComposer(chatId, { pickedCommand: null });
  }, [chatId, isPickGone]);
  const rest = text.slice(caret);
  const space = /^\s/.test(rest) ? "" : " ";
  const selectCommand = (selected: SlashCommand) => {
    if (!partial) return;
    const { name } = selected;
    if (partial.startIndex === 0) changeComposer(chatId, { pickedCommand: selected });
    const command = `/${name}${space}`;
    editor.current?.replaceBeforeCaret(partial.partial.length, command);
    // The caret may now be right behind the finished command, so the list has to stay closed.
    choice.close(
      keyOf(text.slice(0, partial.startIndex) + command + rest, partial.startIndex + command.length),
    );
    editor.current?.focus();
  };
  const selectMention = (item: MentionItem) => {
    const write = (token: string) =>
      editor.current?.replaceBeforeCaret((mentionQuery ?? "").length + 1, `${token} `);
    void handleMentionSelect(chatId, item, write);
    choice.close();
    editor.current?.focus();
  };

  return (
    <>
      <SlashCommandDropdown
        isOpen={isSlashOpen}
        matches={matches}
        selectedIndex={choice.index ?? firstIndex}
        onSelectionChange={choice.select}
        onSelect={selectCommand}
        onClose={() => choice.close()}
      />
      <UnifiedMentionDropdown
        isOpen={!isSlashOpen}
        sections={sections}
        selectedIndex={choice.index && choice.index < mentionCount ? choice.index : 0}
        onSelectionChange={choice.select}
        onSelect={selectMention}
        onClose={() => choice.close()}
      />
    </>
  );
}

const keyOf = (text: string, caret: number): string => `${caret}:${text}`;

interface Choice {
  /** the text to which the choice applies, and the text that is about to replace it */
  typed: string[];
  /** undefined until the user moves the highlight */
  index?: number;
  isClosed?: boolean;
}

/** The highlighted row, and whether the list was closed. Both apply until the text changes. */
function useChoice(typed: string) {
  const [choice, setChoice] = useState<Choice>({ typed: [typed] });
  const current = choice.typed.includes(typed) ? choice : { typed: [typed] };
  // Once the new text is there, returning to the earlier text opens the list again.
  if (current.typed.length > 1 && typed === current.typed[1]) setChoice({ ...current, typed: [typed] });
  else if (current !== choice) setChoice(current);
  return {
    ...current,
    select: (index: number) => setChoice({ typed: [typed], index }),
    close: (next = typed) => setChoice({ typed: next === typed ? [typed] : [typed, next], isClosed: true }),
  };
}

/** The commands that match the typed text. Inside a message, only skills can be called. */
function useSlashMatches(
  partial: string | undefined,
  commands: readonly SlashCommand[],
  isFirstWord: boolean,
) {
  const offersMcpPrompts = useEnableMcpPromptSlashCommands();
  return useMemo(() => {
    if (partial === undefined) return [];
    return filterCommands(
      partial,
      commands.filter((command) =>
        isFirstWord ? offersMcpPrompts || !isMcpPromptCommand(command) : command.type === "skill",
      ),
    );
  }, [partial, commands, offersMcpPrompts, isFirstWord]);
}
