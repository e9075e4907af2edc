import { createContext, type MouseEvent, memo, useContext, useState } from "react";
import { useIsStudioMode } from "../../core";
import { CodeBlockView, extensionOfLanguage } from "../../edits";
import { useTranslation } from "../../i18n";
import { CheckIcon, CopyIcon, copyText, lazyView, showHidden, useCopied } from "../../kit";
import type { ReplyCommands } from "../markdown/textContext";
import { PlainCode } from "./PlainCode";
import { runInTerminal } from "./terminalCommands";
import "./codeBlock.css";

const MermaidDiagramBlock = lazyView(
  async () => (await import("../diagram/MermaidDiagramBlock")).MermaidDiagramBlock,
);

export interface CodeBlockBodyProps {
  innerCode: string;
  language: string;
  /** the code is complete */
  finalized: boolean;
  /** tells which code blocks of the reply were run; missing outside a reply */
  commands?: ReplyCommands;
  /** replaces the code of a diagram with the repaired code */
  onReplaceCode?(oldCode: string, newCode: string): void;
}

/** False in a chat that may belong to another project: "Run" uses the open project's terminal. */
export const OffersRunContext = createContext(true);

export const CodeBlockBody = memo((props: CodeBlockBodyProps) => {
  const { innerCode, language, finalized, commands, onReplaceCode } = props;
  const hasTerminal = !useIsStudioMode();
  const canRun = useContext(OffersRunContext) && hasTerminal && finalized && commands !== undefined;
  if (language === "mermaid" && finalized)
    return <MermaidDiagramBlock code={innerCode} onReplace={(text) => onReplaceCode?.(innerCode, text)} />;
  return (
    <div className="code-block">
      <div className="code-header">
        <span>{language || "code"}</span>
        <span className="code-actions">
          {canRun && <RunButton code={innerCode} commands={commands} />}
          <CopyButton code={innerCode} />
        </span>
      </div>
      <div className="code-body">
        {finalized ? (
          // Code that can be run wraps and shows hidden characters, so that the user sees everything that would run.
          <FinishedCode
            code={canRun ? showHidden(innerCode) : innerCode}
            extension={extensionFor(language)}
            wraps={canRun}
          />
        ) : (
          <PlainCode code={innerCode} />
        )}
      </div>
    </div>
  );
});

/** Language names that aren't file extensions. */
const OTHER_NAMES: Record<string, string | undefined> = {
  "c++": "cpp",
  "c#": "csharp",
  shell: "bash",
  terminal: "bash",
};

const extensionFor = (language: string): string =>
  extensionOfLanguage(OTHER_NAMES[language.toLowerCase()] ?? language) ??
  (language ? `${language.startsWith(".") ? "" : "."}${language}` : ".txt");

/** Shows plain code until its colours are ready. Both have the same layout, so nothing moves. */
function FinishedCode({ code, extension, wraps }: { code: string; extension: string; wraps: boolean }) {
  const [colouredCode, setColouredCode] = useState<string>();
  const isColoured = colouredCode === code;
  return (
    <>
      {!isColoured && <PlainCode code={code} />}
      <div hidden={!isColoured}>
        <CodeBlockView
          extension={extension}
          isRawText={wraps}
          numDigits={String(code.split("\n").length).length}
          onSyntaxLoad={() => setColouredCode(code)}
        >
          {code}
        </CodeBlockView>
      </div>
    </>
  );
}

/** Removes the class and adds it again, so that a second click starts the animation anew. */
function flash({ currentTarget: button }: MouseEvent<HTMLElement>): void {
  button.classList.remove("flash");
  void button.offsetWidth;
  button.classList.add("flash");
  button.onanimationend = () => button.classList.remove("flash");
}

function CopyButton({ code }: { code: string }) {
  const { t } = useTranslation();
  const [isCopied, setCopied] = useCopied();
  return (
    <button
      type="button"
      className="code-block-button"
      aria-label={t("chat:message.copyCode")}
      title={t(isCopied ? "chat:message.copied" : "chat:message.copyCode")}
      onClick={(event) => {
        flash(event);
        copyText(code).then(
          () => setCopied(true),
          () => {},
        );
      }}
    >
      {isCopied ? <CheckIcon size={13} /> : <CopyIcon size={13} />}
    </button>
  );
}

function RunButton({ code, commands }: { code: string; commands: ReplyCommands }) {
  const { t } = useTranslation();
  return (
    <button
      type="button"
      className="code-block-button"
      onClick={(event) => {
        flash(event);
        runInTerminal(code, () => commands.noteRun(code));
      }}
    >
      {t(commands.haveRun(code) ? "chat:codeBlock.rerun" : "chat:codeBlock.run")}
    </button>
  );
}
