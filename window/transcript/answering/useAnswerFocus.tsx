import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { findUnread, isInMessage, isText, settle, showStart, viewOf } from "../../keyboard";
import { isFocusLost } from "../../kit";
import { UnseenQuestion } from "./UnseenQuestion";

/** For this long after a key, click or scroll, a new question doesn't take the focus. */
const QUIET_MS = 600;
const ACTIVITY = ["keydown", "pointerdown", "wheel", "touchmove"];

/** A question ended while the user was typing in it. The next keys are still meant for that question. */
let isCutOff = false;
/** The user answered a question and has done nothing since, so the next question may take the focus. */
let isHandedOn = false;

function whenTurned(signs: string[], run: () => void): AbortSignal {
  const turned = new AbortController();
  const end = () => {
    run();
    turned.abort();
  };
  for (const type of signs) window.addEventListener(type, end, { capture: true, signal: turned.signal });
  return turned.signal;
}

/** Ignores typed letters until the user clicks or focuses something else. */
function cutOff(field: HTMLElement): void {
  field.blur();
  isCutOff = true;
  const signal = whenTurned(["pointerdown", "focusin"], () => {
    isCutOff = false;
  });
  // Without this, the letters would go to the message field.
  const swallow = (event: globalThis.KeyboardEvent) => isLetter(event) && event.preventDefault();
  window.addEventListener("keydown", swallow, { capture: true, signal });
}

function handOn(): void {
  isHandedOn = true;
  whenTurned(["pointerdown", "keydown"], () => {
    isHandedOn = false;
  });
}

/**
 * Lets the user answer the agent's question with one key: when the whole question is in view and the user is
 * idle, the answer that `selector` finds gets the focus. A part of the question that must be scrolled gets it
 * first, so that the user reads that part. Typing a letter returns the focus to the composer. F6 goes from the composer
 * to the question and back at any time. The frame needs the attribute `data-asks`, which keeps keys from answering
 * before the whole question was seen.
 */
export function useAnswerFocus(frame: RefObject<HTMLElement | null>, selector: string, label: string) {
  const composer = useRef<HTMLElement>(null);

  const focusAnswer = () => {
    const asked = frame.current;
    settle();
    (asked && (findUnread(asked) ?? asked.querySelector<HTMLElement>(selector)))?.focus({
      preventScroll: true,
    });
  };
  const latest = useRef(focusAnswer);
  latest.current = focusAnswer;

  useEffect(() => {
    const asked = frame.current;
    if (!asked) return;
    const waiting = new AbortController();
    let timer: ReturnType<typeof setTimeout>;
    const claim = () => {
      if (isCutOff) return;
      waiting.abort();
      const { activeElement } = document;
      if (isEmptyComposer(activeElement, asked)) composer.current = activeElement;
      else if (activeElement !== document.body && !(isHandedOn && isFocusLost())) return;
      const { start, end, isTooTall } = viewOf(asked);
      if (!(start && end) && !isTooTall) return;
      showStart(asked);
      latest.current();
    };
    const wait = () => {
      clearTimeout(timer);
      // Whoever sends a message now may press Enter once more. That key mustn't answer the question.
      if (isInMessage()) waiting.abort();
      else timer = setTimeout(claim, QUIET_MS);
    };
    for (const type of ACTIVITY)
      window.addEventListener(type, wait, { capture: true, passive: true, signal: waiting.signal });
    // The list scrolls to a new question once it's drawn, which can take long on a busy machine.
    const drawing = requestAnimationFrame(wait);
    return () => {
      cancelAnimationFrame(drawing);
      clearTimeout(timer);
      waiting.abort();
    };
  }, [frame]);

  const giveBack = () => {
    if (!frame.current?.contains(document.activeElement)) return;
    const field = composer.current ?? findEmptyComposer(frame.current);
    if (field) focusWithCaret(field);
    else (document.activeElement as HTMLElement).blur();
  };
  const leave = useRef(giveBack);
  leave.current = () => {
    const field = document.activeElement as HTMLElement;
    if (!frame.current?.contains(field)) return;
    // If the user submitted the answer with Enter, that key event is still being handled now.
    const isAnswer = window.event instanceof window.KeyboardEvent;
    if (isText(field) && !isAnswer) return cutOff(field);
    giveBack();
    handOn();
  };
  useLayoutEffect(() => () => leave.current(), []);

  const show = () => {
    frame.current?.scrollIntoView({ block: "nearest" });
    focusAnswer();
  };
  const lead = useRef(show);
  lead.current = show;
  useEffect(() => {
    const chat = frame.current?.closest("form");
    const takeKey = (event: globalThis.KeyboardEvent) => {
      if (event.key !== "F6" || event.defaultPrevented) return;
      event.preventDefault();
      const message = chat?.querySelector<HTMLElement>("[contenteditable=true]");
      if (!frame.current?.contains(document.activeElement)) lead.current();
      else if (message) focusWithCaret(message);
    };
    chat?.addEventListener("keydown", takeKey);
    return () => chat?.removeEventListener("keydown", takeKey);
  }, [frame]);

  const leadBack = (event: KeyboardEvent) => {
    if (composer.current && !isText(event.target as Element) && isLetter(event))
      focusWithCaret(composer.current);
  };
  // A text field keeps the focus when it's scrolled out of view, and the next letter scrolls it back.
  const isWriting = () => isText(document.activeElement) && frame.current?.contains(document.activeElement);
  const announcement = (
    <UnseenQuestion frame={frame} label={label} onLost={() => !isWriting() && giveBack()} onShow={show} />
  );
  return { leadBack, announcement };
}

const isLetter = ({
  key,
  ctrlKey,
  metaKey,
  altKey,
}: Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "altKey">): boolean =>
  key.length === 1 && key !== " " && !ctrlKey && !metaKey && !altKey;

/** Focuses a field, and puts the caret at its end unless the field still has the caret. */
function focusWithCaret(field: HTMLElement): void {
  const selection = getSelection();
  const hasCaret = field.contains(selection?.anchorNode ?? null);
  field.focus({ preventScroll: true });
  if (hasCaret) return;
  selection?.selectAllChildren(field);
  selection?.collapseToEnd();
}

const findEmptyComposer = (asked: HTMLElement): HTMLElement | undefined =>
  [...(asked.closest("form")?.querySelectorAll<HTMLElement>("[contenteditable=true]") ?? [])].find((field) =>
    isEmptyComposer(field, asked),
  );

const isEmptyComposer = (element: Element | null, asked: HTMLElement): element is HTMLElement =>
  element instanceof HTMLElement &&
  element.isContentEditable &&
  !element.textContent &&
  Boolean(asked.closest("form")?.contains(element));
