/*
 * Assembles the composer's text field from Lexical and a set of plugins, which share one editor
 * through LexicalComposer. The text and the stored state go in and out through ContentPlugin, and
 * the parent's ref goes to EditorHandlePlugin. What is left of the props after the named ones are
 * taken out, such as id and onKeyDown, lands on the editable element itself.
 */
import { LexicalComposer } from "@lexical/react/LexicalComposer";
import { ContentEditable } from "@lexical/react/LexicalContentEditable";
import { LexicalErrorBoundary } from "@lexical/react/LexicalErrorBoundary";
import { HistoryPlugin } from "@lexical/react/LexicalHistoryPlugin";
import { PlainTextPlugin } from "@lexical/react/LexicalPlainTextPlugin";
import type { KeyboardEventHandler, Ref } from "react";
import styles from "./ChatInputEditor.module.css";
import { PILL_NODES } from "./pills/pillNodes";
import { ContentPlugin, type ContentPluginProps } from "./plugins/ContentPlugin";
import { EditablePlugin } from "./plugins/EditablePlugin";
import { type ChatInputEditorHandle, EditorHandlePlugin } from "./plugins/EditorHandlePlugin";
import { EnterKeyPlugin } from "./plugins/EnterKeyPlugin";
import { FocusPlugin } from "./plugins/FocusPlugin";
import { PastePlugin, type PastePluginProps } from "./plugins/PastePlugin";
import { PillCaretPlugin } from "./plugins/PillCaretPlugin";

/**
 * The props for content and pasting are inherited from the plugins that use them, so a change to
 * those plugins' props changes this component too.
 */
export interface ChatInputEditorProps extends ContentPluginProps, PastePluginProps {
  ref?: Ref<ChatInputEditorHandle>;
  id?: string;
  className?: string;
  label: string;
  placeholder?: string | null;
  /**
   * Turns off editing, as readOnly does, but also marks the frame with data-disabled for the
   * styles.
   */
  disabled?: boolean;
  readOnly?: boolean;
  onKeyDown?: KeyboardEventHandler<HTMLDivElement>;
  onFocus?(): void;
  onBlur?(): void;
  /** can add to the data of text that is copied, cut or dragged */
  onCopy(data: DataTransfer): void;
}

/**
 * Lexical reads this only when the editor is created, so later changes have no effect. Every pill
 * class must be in nodes, because Lexical refuses node types it doesn't know. With editorState
 * null, Lexical adds no content of its own, not even an empty paragraph.
 */
const CONFIG = {
  namespace: "vantre-chat-input",
  nodes: PILL_NODES,
  theme: { paragraph: "vantre-chat-input__paragraph" },
  // nothing to do: after an error, Lexical itself goes back to the last working state
  onError: () => {},
  editorState: null,
};

/**
 * A text field that shows mentions as pills, which are small labels. Its parent works with plain text, in
 * which each pill is a token such as "@{file:notes.md}". Caret offsets refer to that text.
 */
export function ChatInputEditor({
  ref,
  value,
  initialStateJSON,
  onChange,
  onStateChange,
  onMediaPaste,
  onTextDrop,
  onFocus,
  onBlur,
  onCopy,
  placeholder,
  disabled = false,
  readOnly = false,
  label,
  className = "",
  ...surface
}: ChatInputEditorProps) {
  // Copy, cut and drag all go through onCopy, as each carries the selected text away in a
  // DataTransfer. The rest of the props is spread last on ContentEditable, so it would override a
  // prop of the same name set before it. The value undefined removes data-disabled, whereas false
  // would be written as the text "false" and still match a selector for the attribute.
  return (
    <LexicalComposer initialConfig={CONFIG}>
      <div className={styles.frame} data-disabled={disabled || undefined}>
        <PlainTextPlugin
          contentEditable={
            <ContentEditable
              data-testid="chat-input"
              ariaLabel={label}
              ariaMultiline
              className={`${styles.editable} ${className}`}
              spellCheck
              onCopy={({ clipboardData }) => onCopy(clipboardData)}
              onCut={({ clipboardData }) => onCopy(clipboardData)}
              onDragStart={({ dataTransfer }) => onCopy(dataTransfer)}
              {...surface}
            />
          }
          placeholder={
            placeholder ? (
              <div className={`vantre-chat-input__placeholder ${styles.placeholder}`} aria-hidden="true">
                {placeholder}
              </div>
            ) : null
          }
          ErrorBoundary={LexicalErrorBoundary}
        />
        <HistoryPlugin />
        <ContentPlugin {...{ value, initialStateJSON, onChange, onStateChange }} />
        <EditablePlugin isEditable={!disabled && !readOnly} />
        <EditorHandlePlugin ref={ref} />
        <FocusPlugin {...{ onFocus, onBlur }} />
        <EnterKeyPlugin />
        <PillCaretPlugin />
        <PastePlugin {...{ onMediaPaste, onTextDrop }} />
      </div>
    </LexicalComposer>
  );
}
