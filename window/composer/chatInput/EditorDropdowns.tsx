import { useEffect, useMemo, useState } from "react";
import type { SlashCommand } from "../../../contract";
import { filterCommands, getPartialCommandAtCursor, isMcpPromptCommand } from "../../chat";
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

/** Offers commands and mentions for what is being typed; one list at a time. */
export function EditorDropdowns() {
  const { chatId, editor } = useComposer();
  const text = usePromptField(chatId, "text");
  const caret = useComposerState(chatId, "caretOffset");
  const isFocused = useComposerState(chatId, "isEditorFocused");
  const commands = useSlashCommandList();
  const choice = useChoice(keyOf(text, caret));

  const isOpen = isFocused && !choice.isClosed;
  const partial = isOpen ? getPartialCommandAtCursor(text, caret) : null;
  const matches = useSlashMatches(partial?.partial, commands);
  const isSlashOpen = partial !== null && commands.length > 0;
  const sections = useUnifiedMentions(isOpen && !isSlashOpen ? getMentionQuery(text) : null);
  const mentionCount = sections.reduce((count, { items }) => count + items.length, 0);

  const picked = useComposerState(chatId, "pickedCommand");
  const isPickGone = picked !== null && !text.startsWith("/");
  useEffect(() => {
    if (isPickGone) changeComposer(chatId, { pickedCommand: null });
  }, [chatId, isPickGone]);
  const selectCommand = (selected: SlashCommand) => {
    if (!partial) return;
    const { name } = selected;
    if (partial.startIndex === 0) changeComposer(chatId, { pickedCommand: selected });
    const rest = text.slice(caret);
    const command = `/${name}${/^\s/.test(rest) ? "" : " "}`;
    editor.current?.replaceBeforeCaret(partial.partial.length, command);
    // The caret may stand right behind the command then, which isn't being typed any more.
    choice.close(
      keyOf(text.slice(0, partial.startIndex) + command + rest, partial.startIndex + command.length),
    );
    editor.current?.focus();
  };
  const selectMention = (item: MentionItem) => {
    void handleMentionSelect(chatId, item).finally(() => editor.current?.focus());
    choice.close();
    editor.current?.focus();
  };

  return (
    <>
      <SlashCommandDropdown
        isOpen={isSlashOpen}
        matches={matches}
        selectedIndex={choice.index}
        onSelectionChange={choice.select}
        onSelect={selectCommand}
        onClose={() => choice.close()}
      />
      <UnifiedMentionDropdown
        isOpen={!isSlashOpen}
        sections={sections}
        selectedIndex={choice.index < mentionCount ? choice.index : 0}
        onSelectionChange={choice.select}
        onSelect={selectMention}
        onClose={() => choice.close()}
      />
    </>
  );
}

const keyOf = (text: string, caret: number): string => `${caret}:${text}`;

/** The highlighted row and whether the list was closed: both hold until the user types on. */
function useChoice(typed: string) {
  const [choice, setChoice] = useState({ typed, index: 0, isClosed: false });
  const current = choice.typed === typed ? choice : { index: 0, isClosed: false };
  return {
    ...current,
    select: (index: number) => setChoice({ typed, index, isClosed: false }),
    close: (closedFor = typed) => setChoice({ typed: closedFor, index: 0, isClosed: true }),
  };
}

function useSlashMatches(partial: string | undefined, commands: readonly SlashCommand[]) {
  const offersMcpPrompts = useEnableMcpPromptSlashCommands();
  return useMemo(() => {
    if (partial === undefined) return [];
    return filterCommands(
      partial,
      commands.filter((command) => offersMcpPrompts || !isMcpPromptCommand(command)),
    );
  }, [partial, commands, offersMcpPrompts]);
}
